#pragma once

#include "engine/system/Symbol.h"

/// A part, as the meters number them.
enum TrackInstrument : int {
  kInstGuitar,
  kInstDrum,
  kInstBass,
  kInstVocals,
  kNumTrackInstruments,
};

/// Guitar for any symbol but "drum", "bass" and "vocals".
TrackInstrument GetTrackInstrument(Symbol name);

/// How a player stands with the crowd.
enum CrowdMeterState : int {
  kCrowdMeterNormal,
  kCrowdMeterFailing,
  kCrowdMeterFailed,
  kCrowdMeterUnchanged,
};
