#pragma once

#include "engine/beatmatch/TrackType.h"

struct GameGem;

/// The sustain that a gem player is holding, and what it has earned. Its points accrue by time.
class HeldNote {
 public:
  HeldNote(TrackType type, int gemIndex, const GameGem& gem);

  int GemIndex() const { return mGemIndex; }
  /// Returns the points earned since the last call, which are negative if time went back.
  float SetHoldTime(float ms);
  bool IsDone() const { return mPoints == mTailPoints; }
  /// How much of the whole note has been played, its head included.
  float GetPointFraction() const;

 private:
  int mGemIndex = 0;
  float mStartMs = 0;
  float mDurationMs = 0;
  float mHeadPoints = 0;
  float mTailPoints = 0;
  float mPoints = 0;
};
