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

/// Indexed by TrackInstrument. The objects of a scene that belong to a part are named after it.
inline constexpr const char* kTrackInstrumentNames[] = {"guitar", "drum", "bass", "vocals"};
inline constexpr TrackInstrument kTrackInstruments[] = {kInstGuitar, kInstDrum, kInstBass,
                                                        kInstVocals};

/// How a player stands with the crowd.
enum CrowdMeterState : int {
  kCrowdMeterNormal,
  kCrowdMeterFailing,
  kCrowdMeterFailed,
  kCrowdMeterUnchanged,
};
