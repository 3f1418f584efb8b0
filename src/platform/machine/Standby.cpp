#include "platform/machine/Standby.h"

#include <time.h>

#include <atomic>

#include "platform/machine/Clock.h"

namespace platform {
namespace {

constinit std::atomic<int64_t> sSimulatedNanos = 0;

int64_t Read(clockid_t clock) {
  timespec now{};
  clock_gettime(clock, &now);
  return now.tv_sec * Clock::kNanosPerSecond + now.tv_nsec;
}

}  // namespace

int64_t NanosAsleep() { return Read(CLOCK_BOOTTIME) - Read(CLOCK_MONOTONIC) + sSimulatedNanos; }

void SimulateSleep(int64_t nanos) { sSimulatedNanos += nanos; }

}  // namespace platform
