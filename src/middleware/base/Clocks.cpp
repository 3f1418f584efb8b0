#include "middleware/base/Clocks.h"

#include <optional>

#include "middleware/base/SystemError.h"
#include "middleware/base/threads/CriticalSection.h"
#include "platform/machine/Clock.h"

namespace Dideze {
namespace {

constinit CriticalSection sLocalClockLock;
constinit std::optional<LocalClock> sLocalClock;

}  // namespace

uint64_t HighResolutionClock::GetTime() {
  return platform::Clock::Nanos() / platform::Clock::kNanosPerMilli;
}

uint64_t HighResolutionClock::GetHighResolutionTime() { return platform::Clock::Micros(); }

Time SystemClock::GetTime() {
  static const uint64_t kOrigin = HighResolutionClock::GetTime();
  return Time(HighResolutionClock::GetTime() - kOrigin + 1);
}

uint64_t HighResolutionChrono::GetElapsed(bool reset) {
  const uint64_t now = HighResolutionClock::GetHighResolutionTime();
  const uint64_t elapsed = now - mStart;
  if (reset) mStart = now;
  return elapsed;
}

LocalClock LocalClock::Instance() {
  ScopedCS lock(sLocalClockLock);
  if (!sLocalClock) sLocalClock = LocalClock();
  return *sLocalClock;
}

void LocalClock::DeleteInstance() {
  ScopedCS lock(sLocalClockLock);
  sLocalClock.reset();
}

bool Chrono::Start() {
  if (mRunning) return Refuse(SystemError::kInvalidOperation);
  mStart = Time::GetTime();
  mRunning = true;
  return true;
}

uint32_t Chrono::Stop() {
  if (!mRunning) {
    SystemError::SignalError(SystemError::kInvalidOperation);
    return kNotRunning;
  }
  mAccumulated = Elapsed();
  mRunning = false;
  return mAccumulated;
}

uint32_t Chrono::Elapsed() const {
  return mRunning ? static_cast<uint32_t>(Time::GetTime() - mStart) : mAccumulated;
}

}  // namespace Dideze
