#pragma once

#include <algorithm>

#include "game/vocals/player/VocalRules.h"

/// Turns a level, such as a microphone's loudness, into strikes of a tambourine. A vocal player
/// owns one for each way to strike.
class StrikeDetector {
 public:
  /// No strike is heard until the level has come down from `start`.
  StrikeDetector(VocalRules::Swing swing, float start) : mSwing(swing), mExtreme(start) {}

  /// Takes a frame's level, and returns whether that is a strike.
  bool Feed(float level) {
    mExtreme = mUp ? std::max(mExtreme, level) : std::min(mExtreme, level);
    const bool turns = mUp ? level < mExtreme - mSwing.drop : level > mExtreme + mSwing.rise;
    if (!turns) return false;
    mExtreme = level;
    mUp = !mUp;
    return mUp;
  }

 private:
  VocalRules::Swing mSwing;
  float mExtreme;  ///< The peak while it is up, and the trough while it is down.
  bool mUp = false;
};
