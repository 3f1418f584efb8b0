#pragma once

#include <cstdint>

#include "middleware/base/Time.h"

namespace Dideze {

/// A deadline that its owner polls.
class TimedSignal {
 public:
  enum Signal {
    None,
    On,     ///< stays on after the delay
    Once,   ///< fires on one poll
    Pulse,  ///< fires on one poll, then starts the delay again
  };

  void SetSignal(int32_t delayMs, Signal kind);
  void SetOn(int32_t delayMs) { SetSignal(delayMs, On); }
  void SetPulse(int32_t delayMs) { SetSignal(delayMs, Pulse); }
  void Reset() { *this = {}; }

  bool IsDeadline() const { return Time::GetTime() - mStart >= mDelayMs; }
  bool IsSignaled();

 private:
  Time mStart;
  int32_t mDelayMs = 0;
  Signal mKind = None;
};

}  // namespace Dideze
