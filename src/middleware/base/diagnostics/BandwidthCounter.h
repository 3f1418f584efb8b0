#pragma once

#include <cstdint>
#include <map>

#include "middleware/base/Registration.h"
#include "middleware/base/String.h"

namespace Dideze {

/// Sums the sizes, in bytes, of the messages that pass a point. Guarded by its owner.
class BandwidthCounter {
 public:
  explicit BandwidthCounter(String name) : mName(std::move(name)) {}

  BandwidthCounter& operator+=(uint32_t bytes);

  const String& GetName() const { return mName; }
  uint32_t GetTotal() const { return mTotal; }
  uint32_t GetCount() const { return mCount; }
  uint32_t GetMin() const { return mMin; }
  uint32_t GetMax() const { return mMax; }

 private:
  String mName;
  uint32_t mTotal = 0;
  uint32_t mCount = 0;
  uint32_t mMin = 0xFFFFFFFF;
  uint32_t mMax = 0;
  Registration<BandwidthCounter> mRegistration{this};
};

/// A pair of counters for each key, made on demand.
class BandwidthCounterMap {
 public:
  struct IOBandwidthCounter {
    explicit IOBandwidthCounter(const String& name)
        : incoming(name + "/Incoming"), outgoing(name + "/Outgoing") {}

    BandwidthCounter incoming;
    BandwidthCounter outgoing;
  };

  explicit BandwidthCounterMap(String name) : mName(std::move(name)) {}

  IOBandwidthCounter& operator[](uint32_t key);

 private:
  String mName;
  std::map<uint32_t, IOBandwidthCounter> mCounters;
};

}  // namespace Dideze
