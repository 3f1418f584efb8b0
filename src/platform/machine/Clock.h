#pragma once

#include <cstdint>

namespace platform {

/// The program's one monotonic clock. Everything that measures time reads it, so a test that steps
/// it decides how time passes for the whole process. Safe on any thread.
class Clock {
 public:
  static constexpr int64_t kNanosPerMilli = 1'000'000;
  static constexpr int64_t kNanosPerSecond = 1'000'000'000;

  /// Time since the first reading. Never decreases, even across a change of mode.
  static int64_t Nanos();
  static int64_t Micros() { return Nanos() / 1000; }
  static double Millis() { return static_cast<double>(Nanos()) / kNanosPerMilli; }

  /// While stepped, time stands still except for calls of Step.
  static void SetStepped(bool stepped);
  static bool IsStepped();
  static void Step(int64_t nanos);
};

}  // namespace platform
