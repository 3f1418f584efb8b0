#include "game/vocals/player/PhraseMeter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/math/Scalar.h"

namespace {

constexpr float kVibratoPointsPerFrame = 20;

}  // namespace

void PhraseMeter::Begin(float maximum) {
  mMaximum = maximum;
  mCap = mPoints = mExtraPoints = 0;
  mPaid = 0;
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

int PhraseMeter::TakePayment(int phraseValue) {
  const float earned = static_cast<float>(phraseValue) * std::min(Fraction(), 1.0f);
  const int due = std::max(static_cast<int>(std::lround(earned)), mPaid);
  return due - std::exchange(mPaid, due);
}
