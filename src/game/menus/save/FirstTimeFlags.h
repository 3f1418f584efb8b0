#pragma once

#include <array>

#include "engine/beatmatch/TrackType.h"

/// Which help the front end should offer to somebody who is new to the game or to an instrument.
/// They are worked out once in a run, around its first load. The save screen owns them.
class FirstTimeFlags {
 public:
  /// Before a load, with the controller that the game was started with.
  void Init(ControllerType starter);
  /// After it, when the saved options are known.
  void Load();

  bool Instrument(ControllerType type) const { return mInstruments[type]; }
  void ClearInstrument(ControllerType type) { mInstruments[type] = false; }
  bool Calibrate() const { return mCalibrate; }
  void ClearCalibrate() { mCalibrate = false; }

 private:
  bool mPending = true;
  std::array<bool, kControllerNone> mInstruments{};
  bool mCalibrate = false;
};
