#pragma once

#include <array>
#include <cstdint>

#include "middleware/base/Registration.h"
#include "middleware/base/String.h"
#include "middleware/base/Time.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// Counts events, in total and over the last second. A member of what it measures; safe on any
/// thread. Sums wrap.
class PerfCounter {
 public:
  struct Reading {
    uint32_t total = 0;
    uint32_t lastSecond = 0;
    /// The extremes of `lastSecond`, from the time that a whole second had been seen.
    uint32_t minimum = 0xFFFFFFFF;
    uint32_t maximum = 0;
  };

  explicit PerfCounter(String name = {}, Time now = Time::GetTime());

  String GetName() const;
  void SetName(String name);

  void Reset(Time now = Time::GetTime());
  void Inc(int32_t value = 1, Time now = Time::GetTime()) { Update(now, value); }
  Reading Read(Time now = Time::GetTime()) { return Update(now, 0); }
  uint32_t GetTotal(Time now = Time::GetTime()) { return Read(now).total; }

 private:
  static constexpr uint32_t kBucketCount = 10;
  static constexpr uint32_t kBucketMs = Time::kFrequency / kBucketCount;

  static size_t Slot(Time time) { return time.Millis() / kBucketMs % kBucketCount; }
  Reading Update(Time now, int32_t value);
  void ClearPassedBuckets(Time now);

  CriticalSection mLock;
  String mName;
  std::array<uint32_t, kBucketCount> mBuckets{};
  Reading mReading;
  Time mLastUpdate;
  Time mResetTime;
  Registration<PerfCounter> mRegistration{this};
};

}  // namespace Dideze
