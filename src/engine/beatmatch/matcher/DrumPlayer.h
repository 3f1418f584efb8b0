#pragma once

#include "engine/system/data/DataArray.h"

enum DrumSample : int {
  kSampleKick,
  kSampleSnare,
  kSampleTom1,
  kSampleTom2,
  kSampleCrash,
  kSampleHat,
  kSampleOpenHat,
  kSampleRide,
  kSampleTom3,
  kNumDrumSamples,
};

/// Sounds the hits of fills and the coda, which the song's own audio lacks. A BeatMatcher owns it.
class DrumPlayer {
 public:
  explicit DrumPlayer(DataArray* songAudio);

  /// Silent unless the song has "drum_solo", or the samples are overridden.
  void Play(int slot, float db) const;
  /// The names of sequences by DrumSample, in place of the song's.
  void OverrideDrumSamples(DataArray* samples) { mOverride = samples; }
  void ResetDrumSamples() { mOverride = nullptr; }

 private:
  DataArrayPtr Samples() const;

  float mAttenuation;  ///< In dB.
  DataArrayPtr mSongAudio;
  DataArrayPtr mOverride;
};
