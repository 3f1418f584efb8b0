#include "game/play/gems/HeldNote.h"

#include <algorithm>

#include "engine/beatmatch/chart/GameGem.h"
#include "game/band/setup/Scoring.h"

HeldNote::HeldNote(TrackType type, int gemIndex, const GameGem& gem)
    : mGemIndex(gemIndex),
      mStartMs(gem.ms),
      mDurationMs(gem.durationMs),
      mHeadPoints(static_cast<float>(TheScoring->GetHeadPoints(type))),
      mTailPoints(
          static_cast<float>(gem.NumSlots() * TheScoring->GetTailPoints(type, gem.durationTicks))) {
}

float HeldNote::SetHoldTime(float ms) {
  const float held = mDurationMs > 0 ? std::clamp((ms - mStartMs) / mDurationMs, 0.0f, 1.0f) : 1;
  const float before = std::exchange(mPoints, held * mTailPoints);
  return mPoints - before;
}

float HeldNote::GetPointFraction() const {
  const float whole = mHeadPoints + mTailPoints;
  return whole > 0 ? (mHeadPoints + mPoints) / whole : 0;
}
