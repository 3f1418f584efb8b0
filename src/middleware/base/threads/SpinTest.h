#pragma once

#include <cstdint>
#include <source_location>

#include "middleware/base/Time.h"

namespace Dideze {

/// Paces a polling wait: `while (!done && spin.SpinOnce("done")) {}`.
class SpinTest {
 public:
  SpinTest(uint32_t periodMs, uint32_t timeoutMs) : mPeriodMs(periodMs), mTimeoutMs(timeoutMs) {}

  /// Makes the time-out end the wait. Otherwise it is only logged, on every late spin.
  void LeaveOnTimeout() { mLeaveOnTimeout = true; }
  /// Sleeps one period. False, with SystemError::kTimeout, when the caller must give up.
  bool SpinOnce(const char* condition,
                std::source_location where = std::source_location::current());
  uint32_t GetRemainingTime() const;

 private:
  uint32_t mPeriodMs;
  uint32_t mTimeoutMs;
  Time mStart = Time::GetTime();
  bool mLeaveOnTimeout = false;
};

}  // namespace Dideze
