#include "middleware/base/diagnostics/PerfCounter.h"

#include <algorithm>
#include <numeric>

namespace Dideze {

PerfCounter::PerfCounter(String name, Time now) : mName(std::move(name)), mResetTime(now) {}

String PerfCounter::GetName() const {
  ScopedCS lock(mLock);
  return mName;
}

void PerfCounter::SetName(String name) {
  ScopedCS lock(mLock);
  mName = std::move(name);
}

void PerfCounter::Reset(Time now) {
  ScopedCS lock(mLock);
  mBuckets = {};
  mReading = {};
  mLastUpdate = {};
  mResetTime = now;
}

PerfCounter::Reading PerfCounter::Update(Time now, int32_t value) {
  ScopedCS lock(mLock);
  // Another thread may have got here first with a later reading.
  now = std::max(now, mLastUpdate);
  ClearPassedBuckets(now);
  mLastUpdate = now;
  mBuckets[Slot(now)] += value;
  mReading.total += value;
  mReading.lastSecond = std::accumulate(mBuckets.begin(), mBuckets.end(), uint32_t{0});
  if (now - mResetTime > Time::kFrequency) {
    mReading.minimum = std::min(mReading.minimum, mReading.lastSecond);
    mReading.maximum = std::max(mReading.maximum, mReading.lastSecond);
  }
  return mReading;
}

void PerfCounter::ClearPassedBuckets(Time now) {
  const uint64_t passed = now.Millis() / kBucketMs - mLastUpdate.Millis() / kBucketMs;
  for (uint64_t i = 1; i <= std::min<uint64_t>(passed, kBucketCount); ++i) {
    mBuckets[(Slot(mLastUpdate) + i) % kBucketCount] = 0;
  }
}

}  // namespace Dideze
