#include "game/vocals/player/PhraseMeter.h"

#include <algorithm>
#include <utility>

#include "engine/math/Scalar.h"

namespace {

constexpr float kVibratoPointsPerFrame = 20;

}  // namespace

void PhraseMeter::Begin(float maximum) {
  mMaximum = maximum;
  mCap = mPoints = mExtraPoints = mTakenPoints = 0;
}

float PhraseMeter::Limited(float points) const { return std::min({mMaximum, mCap, points}); }

void PhraseMeter::AddPhrasePoints(float points) {
  const float total = Limited(mPoints + points);
  mExtraPoints += (total - mPoints) * static_cast<float>(mEnergyMultiplier - 1);
  mPoints = total;
}

void PhraseMeter::AddFrame(float points, float possible) {
  const float potential = Limited(mPoints + possible);
  AddPhrasePoints(points);
  mNewest = (mNewest + 1) % kRememberedFrames;
  mMissed[mNewest] = std::max(potential - mPoints, 0.0f);
}

void PhraseMeter::ForgiveFrames(int frames) {
  for (int age = 0; age < std::min(frames, kRememberedFrames); ++age) {
    mVibratoPending += mMissed[Mod(mNewest - age, kRememberedFrames)];
  }
}

void PhraseMeter::PayVibrato() {
  const float share = std::min(kVibratoPointsPerFrame, mVibratoPending);
  AddPhrasePoints(share);
  mVibratoPending -= share;
}

void PhraseMeter::SettleVibrato() { AddPhrasePoints(std::exchange(mVibratoPending, 0)); }

float PhraseMeter::TakeNewFraction() {
  if (mMaximum <= 0 || mPoints <= mTakenPoints) return 0;
  const float taken = std::min(mPoints, mMaximum);
  return Share(taken - std::exchange(mTakenPoints, taken));
}
