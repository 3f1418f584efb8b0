#pragma once

#include <atomic>
#include <compare>
#include <cstdint>

namespace Dideze {

class StringStream;

/// The time-out, in milliseconds, that never runs out.
inline constexpr uint32_t kInfiniteTimeout = 0xFFFFFFFF;

/// A count of milliseconds: a reading of the SystemClock, or a duration. The clock never reads 0,
/// so as a deadline 0 means "none".
class Time {
 public:
  static constexpr uint32_t kFrequency = 1000;
  /// Installed by the session clock.
  static inline std::atomic<Time (*)()> s_pfGetSessionTime = nullptr;

  constexpr Time() = default;
  constexpr explicit Time(uint64_t millis) : mMillis(millis) {}

  static Time GetTime();
  /// 0 while there is no session clock.
  static Time GetSessionTime();
  static Time ConvertTimeoutToDeadline(uint32_t timeoutMs);
  /// What is left of the deadline: 0 once it is reached, kInfiniteTimeout for none.
  static uint32_t ConvertDeadlineToTimeout(Time deadline);

  constexpr uint64_t Millis() const { return mMillis; }
  constexpr bool IsZero() const { return mMillis == 0; }

  constexpr auto operator<=>(const Time&) const = default;
  constexpr Time operator+(int64_t millis) const { return Time(mMillis + millis); }
  constexpr Time& operator+=(int64_t millis) { return *this = *this + millis; }
  constexpr int64_t operator-(Time other) const {
    return static_cast<int64_t>(mMillis - other.mMillis);
  }

  /// In single precision, truncated. A factor that is not positive, or a divisor below 1, gives 0.
  Time Multiply(float factor) const;
  Time Divide(float divisor) const;
  Time Scale(float factor) const;

 private:
  uint64_t mMillis = 0;
};

StringStream& operator<<(StringStream& stream, Time time);

}  // namespace Dideze
