#include "middleware/base/TimedSignal.h"

namespace Dideze {

void TimedSignal::SetSignal(int32_t delayMs, Signal kind) {
  mStart = Time::GetTime();
  mDelayMs = delayMs;
  mKind = kind;
}

bool TimedSignal::IsSignaled() {
  if (mKind == None || !IsDeadline()) return false;
  if (mKind == Once) Reset();
  if (mKind == Pulse) SetPulse(mDelayMs);
  return true;
}

}  // namespace Dideze
