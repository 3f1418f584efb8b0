#pragma once

#include <memory>

#include "engine/system/data/DataRestricted.h"
#include "game/band/characters/CharData.h"

/// The character that a player on another machine has made, as that machine describes it. The
/// player's user holds it.
class TourCharRemote : public CharData {
 public:
  /// Null for a description that holds anything but plain values.
  static std::shared_ptr<TourCharRemote> Create(DataArray* description) {
    return DataIsPlain(description) ? std::make_shared<TourCharRemote>(description) : nullptr;
  }

  explicit TourCharRemote(DataArray* description) : CharData(description) {}

  String CharName() const override { return mCharName; }
  void SetCharName(std::string_view name) { mCharName = name; }

  void SaveRemote(DataArray* out) const override {
    for (const DataNode& entry : GetCharData()->Nodes()) out->Append(entry);
  }

  void SetTourWinDiff(ControllerType type, Difficulty difficulty) override {
    if (static_cast<size_t>(type) < mTourWinDiff.size()) mTourWinDiff[type] = difficulty;
  }

 private:
  String mCharName;
};
