#pragma once

#include <array>

/// Takes the jitter out of a clock that is read once a frame: it advances by the recent mean step,
/// stays within a frame of the real reading, and never runs backwards. The game panel owns it.
class ClockSmoother {
 public:
  /// The next few readings pass unchanged.
  void Reset();
  float Smooth(float ms);

 private:
  static constexpr int kRingSize = 32;
  /// The first readings after a reset are too rough to measure a step from.
  static constexpr int kInitialCount = -2;

  float Predict();

  std::array<float, kRingSize> mReadings{};
  int mNext = 0;
  int mCount = kInitialCount;  ///< How many steps the mean is taken over.
  float mStep = 0;
  float mLastMs = 0;
};
