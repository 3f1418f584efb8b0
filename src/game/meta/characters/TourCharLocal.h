#pragma once

#include "game/meta/characters/CharData.h"
#include "game/meta/profile/TourSavable.h"

/// A character that the player has made. Its profile keeps it.
class TourCharLocal : public CharData, public TourSavable {
 public:
  /// A new character, with a copy of the description.
  explicit TourCharLocal(const DataArray* description);
  explicit TourCharLocal(BinStream& in) : CharData(nullptr) { TourCharLocal::Load(in); }

  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  /// What the online service keeps of it.
  void SaveDb(BinStream& out) { Save(out); }

  String CharName() const override { return mCharName; }
  void SetCharName(std::string_view name);
  int Money() const override { return mMoney; }
  Symbol Hometown() const override { return mHometown; }
  void SaveRemote(DataArray* out) const override;
  void SetTourWinDiff(ControllerType type, Difficulty difficulty) override;

  // TODO(char): the closet, and changing outfits and their colours.

 private:
  String mCharName;
  int mMoney = 0;
  Symbol mHometown;
};
