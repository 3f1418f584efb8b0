#pragma once

#include <compare>
#include <cstdint>

namespace Dideze {

/// A calendar date and time of day, packed so that later dates are larger numbers. The number is
/// what goes on the wire.
class DateTime {
 public:
  /// No date.
  static const DateTime Never;

  constexpr DateTime() = default;
  constexpr explicit DateTime(uint64_t value) : mValue(value) {}
  /// A year above 9999, or a month or day that no calendar has, gives Never.
  DateTime(uint16_t year, uint8_t month, uint8_t day, uint8_t hour, uint8_t minute, uint8_t second);

  /// The machine's local date and time.
  static DateTime GetSystemTime();

  constexpr uint64_t GetValue() const { return mValue; }
  uint32_t GetYear() const;
  uint32_t GetMonth() const;
  uint32_t GetDay() const;
  uint32_t GetHour() const;
  uint32_t GetMinute() const;
  uint32_t GetSecond() const;

  constexpr auto operator<=>(const DateTime&) const = default;

 private:
  uint64_t mValue = 0;
};

inline constexpr DateTime DateTime::Never{};

}  // namespace Dideze
