#include "platform/machine/Clock.h"

#include <atomic>
#include <chrono>

namespace platform {
namespace {

constinit std::atomic<bool> sStepped = false;
constinit std::atomic<int64_t> sSteppedNanos = 0;
/// What earlier spells of stepping have gained on the machine's clock.
constinit std::atomic<int64_t> sOffsetNanos = 0;

int64_t MachineNanos() {
  static const auto kStart = std::chrono::steady_clock::now();
  return std::chrono::nanoseconds(std::chrono::steady_clock::now() - kStart).count();
}

}  // namespace

int64_t Clock::Nanos() { return sStepped ? sSteppedNanos.load() : MachineNanos() + sOffsetNanos; }

void Clock::SetStepped(bool stepped) {
  if (stepped == sStepped) return;
  if (stepped) {
    // Starting on a whole second makes rounding, and with it a stepped run, repeatable.
    sSteppedNanos = (Nanos() / kNanosPerSecond + 1) * kNanosPerSecond;
  } else {
    sOffsetNanos = sSteppedNanos - MachineNanos();
  }
  sStepped = stepped;
}

bool Clock::IsStepped() { return sStepped; }

void Clock::Step(int64_t nanos) { sSteppedNanos += nanos; }

}  // namespace platform
