#pragma once

#include <memory>
#include <vector>

#include "engine/system/Timer.h"
#include "engine/ui/list/ListProvider.h"

class CharData;
class DuviUser;
class Profile;
class TourCharLocal;

/// The characters from which the player in one band slot picks: on tour a row for a new one, then
/// those of the profile with the band's members first, and otherwise the prefabs too. Whoever shows
/// the slot owns it. A position outside the list counts as a heading without text.
class CharProvider : public ListProviderObject {
 public:
  struct CharEntry {
    enum Kind : int { kHeading, kTourChar, kPrefab, kCreateNew, kRandomPrefab };

    /// The random row stays the same row whichever prefab it offers.
    bool operator==(const CharEntry& other) const;

    String name;
    std::shared_ptr<CharData> character;
    Kind kind = kHeading;
  };

  OBJ_CLASS_NAME("CharProvider")

  explicit CharProvider(int slot = 0) : mSlot(slot) {}

  DataNode Handle(DataArray* msg, bool warn) override;

  void InitData(RndDir*) override { Reload(); }
  int NumData() const override { return static_cast<int>(mEntries.size()); }
  /// The slots are "heading", "character" and "option".
  String Text(int, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  bool IsActive(int pos) const override { return KindAt(pos) != CharEntry::kHeading; }

  /// While the slot has no user, the list stays as it is.
  void Reload() { GenerateCharEntryList(); }
  /// For a new visit to the list.
  void ClearRandomPrefab();

  bool IsCreateNew(int pos) const { return KindAt(pos) == CharEntry::kCreateNew; }
  bool IsChar(int pos) const { return IsActive(pos) && !IsCreateNew(pos); }
  /// Null for a row that is no character. Coming to the random row from another draws anew.
  CharData* GetCharData(int pos);

  /// Of the selectable row with that number, or else of the last one.
  int FindNthPos(int n) const;
  /// The first character's, for one that is not listed.
  int FindPosFromChar(const CharData* character) const;
  /// Remembers a row and its neighbours, so that the selection can outlast a reload.
  void SaveRelativePos(int pos);
  int GetRelativePos();
  /// Whether somebody has just taken the selected row, so that a press may still be meant for it.
  bool HasJustMoved() const;

 private:
  using TourChars = std::vector<TourCharLocal*>;

  bool Holds(int pos) const { return pos >= 0 && pos < NumData(); }
  CharEntry::Kind KindAt(int pos) const {
    return Holds(pos) ? mEntries[pos].kind : CharEntry::kHeading;
  }
  int DefaultPos() const;

  void GenerateCharEntryList();
  void AddOthersChars(const DuviUser& user);
  void AddProfileChars(const Profile& profile, Symbol membersHeading, Symbol charsHeading);
  void AddPrefabs();
  /// In the order of their names. No characters get no heading.
  void AddToCharList(const String& heading, TourChars characters);
  void AddToCharList(const std::vector<CharEntry>& entries);

  std::vector<CharEntry> mEntries;
  int mSlot = 0;
  std::vector<CharEntry> mSavedPositions;
  Timer mSinceMove;  ///< Stopped until the first.
  CharData* mRandomPrefab = nullptr;
  int mLastIndex = 0;
};
