#pragma once

#include <cstdint>
#include <cstdlib>

namespace Dideze {

/// The round-trip estimate of one end point, in milliseconds: the smoothing of Jacobson and Karels,
/// with gains 1/8 and 1/4, in fixed point.
class RTT {
 public:
  explicit RTT(uint32_t initial) : mSmoothedTimes8(initial * 8), mLast(initial) {}

  void Adjust(uint32_t sample) {
    const int64_t error = static_cast<int32_t>(sample - GetAverage());
    mSmoothedTimes8 += error;
    mDeviationTimes4 += std::abs(error) - GetDeviation();
    mLast = sample;
  }

  uint32_t GetLast() const { return mLast; }
  uint32_t GetAverage() const { return mSmoothedTimes8 / 8; }
  uint32_t GetDeviation() const { return mDeviationTimes4 / 4; }

 private:
  uint32_t mSmoothedTimes8 = 0;
  uint32_t mDeviationTimes4 = 0;
  uint32_t mLast = 0;
};

}  // namespace Dideze
