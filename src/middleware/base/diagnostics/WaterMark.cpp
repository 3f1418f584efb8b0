#include "middleware/base/diagnostics/WaterMark.h"

namespace Dideze {

void WaterMark::SetCurrent(uint32_t level) {
  mCurrent.store(level, std::memory_order_relaxed);
  RaiseHigh(level);
  LowerLow(level);
}

void WaterMark::RaiseHigh(uint32_t level) {
  uint32_t high = mHigh;
  while (level > high && !mHigh.compare_exchange_weak(high, level)) {
  }
}

void WaterMark::LowerLow(uint32_t level) {
  uint32_t low = mLow;
  while (level < low && !mLow.compare_exchange_weak(low, level)) {
  }
}

}  // namespace Dideze
