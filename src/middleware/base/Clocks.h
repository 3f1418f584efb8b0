#pragma once

#include <cstdint>

#include "middleware/base/Time.h"

namespace Dideze {

/// The platform's clock in the middleware's units.
struct HighResolutionClock {
  /// Milliseconds.
  static uint64_t GetTime();
  /// Microseconds.
  static uint64_t GetHighResolutionTime();
};

/// The clock behind Time::GetTime. Its first reading is 1 and it never runs backwards.
struct SystemClock {
  static Time GetTime();
};

/// A stopwatch in microseconds that runs from its construction.
class HighResolutionChrono {
 public:
  void Reset() { mStart = HighResolutionClock::GetHighResolutionTime(); }
  uint64_t GetElapsed(bool reset = false);

 private:
  uint64_t mStart = HighResolutionClock::GetHighResolutionTime();
};

/// A clock that reads 0 when it is created.
class LocalClock {
 public:
  Time Now() const { return Time(Time::GetTime() - mOrigin); }

  /// The process-wide clock, which starts at its first use and again after DeleteInstance.
  static LocalClock Instance();
  static void DeleteInstance();
  static Time GetTime() { return Instance().Now(); }

 private:
  Time mOrigin = Time::GetTime();
};

/// A stopwatch in milliseconds. Starting it twice or stopping it twice is an invalid operation.
class Chrono {
 public:
  static constexpr uint32_t kNotRunning = 0xFFFFFFFF;

  bool Start();
  /// The time measured, or kNotRunning.
  uint32_t Stop();
  uint32_t Elapsed() const;
  uint32_t Check() const { return Elapsed(); }

 private:
  Time mStart;
  uint32_t mAccumulated = 0;
  bool mRunning = false;
};

}  // namespace Dideze
