#pragma once

#include <array>

#include "engine/beatmatch/TrackType.h"

/// The configuration's "scoring" "vocals" at one difficulty. A vocal player holds its own.
struct VocalRules {
  static constexpr int kBestRating = 4;

  /// A strike is a rise from the last trough; the next can come after a drop from the peak.
  struct Swing {
    float rise = 0;
    float drop = 0;
  };

  struct Tambourine {
    Swing energy;
    Swing motion;
    int minAcceleration = 0;
    int windowTicks = 0;  ///< To either side of a gem.
    float motionLagMs = 0;
    float micLagMs = 0;
    float points = 0;
  };

  static VocalRules Read(Difficulty difficulty);

  /// From 0 to kBestRating: how many thresholds a phrase meter has passed.
  int CalculatePhraseRating(float fraction) const;

  float slopMs = 0;       ///< How early or late a note may be sung.
  float pitchMargin = 1;  ///< The error, in semitones, that scores a tenth.
  int phraseValue = 0;
  float noteLengthFactor = 1;
  float pitchedMultiplier = 1;
  float unpitchedMultiplier = 1;
  float easyUnpitchedMultiplier = 1;
  float shortNoteMs = 0;
  float shortNoteMultiplier = 1;
  float capGrowth = 1;
  std::array<float, kBestRating> ratingThresholds{};
  float maxDetune = 0;  ///< Semitones, as told to other consoles.
  float packetPeriodMs = 0;
  float micVolumeClamp = 1;
  Tambourine tambourine;
};

/// The value of an entry of "scoring" "vocals" that has one for each difficulty.
float VocalConfigAt(Symbol key, Difficulty difficulty);
