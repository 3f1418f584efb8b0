#pragma once

#include <array>

#include "engine/beatmatch/TrackType.h"
#include "engine/char/composite/CharDesc.h"

/// A character that a player can be: a description with a career.
class CharData : public CharDesc {
 public:
  explicit CharData(DataArray* data) : CharDesc(data) {}

  DataNode Handle(DataArray* msg, bool warn) override;

  virtual int Money() const { return 0; }
  virtual Symbol Hometown() const { return {}; }
  /// Appends what other machines need to show the character.
  virtual void SaveRemote(DataArray*) const {}
  virtual void SetTourWinDiff(ControllerType, Difficulty) {}
  /// The difficulty on which the character last won the tour with that instrument.
  Difficulty TourWinDiff(ControllerType type) const;

  /// The part's icon as text, from "tour" "track_icons"; it shows that difficulty.
  String TrackIcon(Symbol track) const;
  String InstrumentIcon(Symbol track) const { return TrackIcon(track); }

  /// A drummer's kit also gets the default logo.
  void ConfigureChar(CompositeCharacter* character) override;

 protected:
  std::array<Difficulty, 3> mTourWinDiff{};  ///< By ControllerType.
};

/// The order of names, in which case is ignored.
inline bool CharNameCmp(const CharData* a, const CharData* b) {
  return CompareNoCase(a->CharName(), b->CharName()) < 0;
}
