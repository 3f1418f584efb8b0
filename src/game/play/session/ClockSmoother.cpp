#include "game/play/session/ClockSmoother.h"

#include <algorithm>

namespace {

constexpr int kMinSteps = 9;
constexpr int kMaxSteps = 30;
/// The share of each new measurement in the step.
constexpr float kStepGain = 0.1f;
constexpr float kMaxErrorMs = 16;

}  // namespace

void ClockSmoother::Reset() {
  mNext = 0;
  mCount = kInitialCount;
  mStep = 0;
}

float ClockSmoother::Smooth(float ms) {
  if (mCount < kMinSteps) {
    mLastMs = ms;
  } else {
    mLastMs = std::max(mLastMs, std::clamp(Predict(), ms - kMaxErrorMs, ms + kMaxErrorMs));
  }
  mReadings[mNext] = ms;
  mNext = (mNext + 1) % kRingSize;
  mCount = std::min(mCount + 1, kMaxSteps);
  return mLastMs;
}

float ClockSmoother::Predict() {
  const auto reading = [&](int age) {
    return mReadings[(mNext - 1 - age + kRingSize) % kRingSize];
  };
  const float meanStep = (reading(0) - reading(mCount)) / static_cast<float>(mCount);
  mStep = mStep == 0 ? meanStep : mStep + kStepGain * (meanStep - mStep);
  return mLastMs + mStep;
}
