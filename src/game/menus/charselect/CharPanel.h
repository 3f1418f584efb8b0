#pragma once

#include <memory>

#include "engine/os/stream/MemStream.h"
#include "game/menus/outfits/OutfitChar.h"

class DuviUser;

/// Shows the own character of the user at the controls, in the place of "char0" in its scene, while
/// other panels dress it. What has changed since it entered, or since the last Save, is undone when
/// it unloads. Scripts make it.
class CharPanel : public OutfitChar {
 public:
  OBJ_CLASS_NAME("CharPanel")

  CharPanel();
  ~CharPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  using OutfitChar::Load;
  /// Requests the character. The scene loads after it.
  void Load() override;
  bool IsLoaded() override;
  void Enter() override;
  void Unload() override;

  bool IsCharLoaded() override { return IsLoaded(); }
  TourCharLocal* GetTourChar() const override { return mTourChar.get(); }
  CompositeCharacter* GetChar() const override;
  using OutfitChar::Save;
  void Save() override;

 private:
  /// Whether the character has loaded, or never will.
  bool TakeCharacter();
  void RestoreSnapshot();
  void DressAsDescribed();

  ObjPtr<DuviUser> mInputUser;
  ObjPtr<CompositeCharacter> mCharacter;
  std::shared_ptr<TourCharLocal> mTourChar;
  MemStream mSnapshot;
  bool mSceneRequested = false;
};
