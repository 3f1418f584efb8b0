#pragma once

#include <memory>

#include "game/menus/outfits/OutfitChar.h"

class DataLoader;
class DuviUser;

/// Makes a new character for the user at the controls: starts it from one of "characters"
/// "creator", has the cache load it, suggests names and at last adds it to a profile. Scripts make
/// the panel. It has no scene; "practice_space_panel" shows the character.
class CharCreatorPanel : public OutfitChar {
 public:
  OBJ_CLASS_NAME("CharCreatorPanel")

  CharCreatorPanel();
  ~CharCreatorPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  using OutfitChar::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Unload() override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

  bool IsCharLoaded() override { return IsLoaded(); }
  TourCharLocal* GetTourChar() const override { return mTourChar.get(); }
  CompositeCharacter* GetChar() const override;
  using OutfitChar::Save;
  void Save() override {}

  /// Starts a character in place of the one being made.
  void Request(Symbol gender);
  void Free();
  bool HasCharLoadStarted() const { return mTourChar != nullptr; }
  bool IsCharFullyLoaded() const { return GetChar() != nullptr; }
  /// What the next request will start from. With `advance`, the one after it is drawn.
  DataArray* NextPrefab(Symbol gender, bool advance);

  /// One that the profile does not have yet, unless those are very hard to find.
  String RandomCharName() const;
  bool IsCharNameUnique(std::string_view name) const;
  /// What it is wearing goes into its closet for free. It stays loaded in the cache.
  void AddCharToProfile();

 private:
  DuviUser* ProfileUser() const;
  void GiveWornOutfits();
  void FollowHead() const;
  void OnSigninChanged();

  ObjPtr<DuviUser> mInputUser;
  /// Whose profile gets the character; null for the input user's.
  ObjPtr<DuviUser> mOwnerUser;
  std::shared_ptr<TourCharLocal> mTourChar;
  std::unique_ptr<DataLoader> mNamesLoader;
  DataArrayPtr mNames;
  int mPrefabSeed = 0;
};
