#pragma once

#include <atomic>
#include <cstdint>

#include "middleware/base/Registration.h"

namespace Dideze {

/// Follows a level that rises and falls, and remembers its extremes. A member of what it measures;
/// safe on any thread.
class WaterMark {
 public:
  /// `name` outlives the mark.
  explicit WaterMark(const char* name) : mName(name) {}

  void Inc(uint32_t amount = 1) { RaiseHigh(mCurrent += amount); }
  void Dec(uint32_t amount = 1) { LowerLow(mCurrent -= amount); }
  void SetCurrent(uint32_t level);
  /// Forgets the extremes.
  void Reset() { mHigh = mLow = mCurrent.load(); }

  const char* GetName() const { return mName; }
  uint32_t GetCurrent() const { return mCurrent; }
  uint32_t GetHigh() const { return mHigh; }
  uint32_t GetLow() const { return mLow; }

 private:
  void RaiseHigh(uint32_t level);
  void LowerLow(uint32_t level);

  const char* mName;
  std::atomic<uint32_t> mCurrent = 0;
  std::atomic<uint32_t> mHigh = 0;
  std::atomic<uint32_t> mLow = 0;
  Registration<WaterMark> mRegistration{this};
};

}  // namespace Dideze
