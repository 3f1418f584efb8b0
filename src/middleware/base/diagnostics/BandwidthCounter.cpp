#include "middleware/base/diagnostics/BandwidthCounter.h"

#include <algorithm>

namespace Dideze {

BandwidthCounter& BandwidthCounter::operator+=(uint32_t bytes) {
  mTotal += bytes;
  ++mCount;
  mMin = std::min(mMin, bytes);
  mMax = std::max(mMax, bytes);
  return *this;
}

BandwidthCounterMap::IOBandwidthCounter& BandwidthCounterMap::operator[](uint32_t key) {
  if (const auto found = mCounters.find(key); found != mCounters.end()) return found->second;
  return mCounters.try_emplace(key, String::Formatted("%s %d", mName.CStr(), key)).first->second;
}

}  // namespace Dideze
