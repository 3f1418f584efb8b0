#pragma once

#include <compare>
#include <cstdint>
#include <string>

class BinStream;

/// A calendar date and time of day in six bytes, as saves and the online service hold it.
/// The default, all zeros, is earlier than any real date.
class DateTime {
 public:
  DateTime() = default;
  /// As on a calendar: the full year, and the month from 1.
  DateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

  int Year() const { return mYear + kFirstYear; }
  int Month() const { return mMonth + 1; }
  int Day() const { return mDay; }
  int Hour() const { return mHour; }
  int Minute() const { return mMinute; }
  int Second() const { return mSecond; }

  /// Seconds since the year 2000, as if every month had 32 days.
  int32_t ToCode() const;
  /// In the format of the user's locale, such as "12/22/2008".
  std::string ToDateString() const;

  auto operator<=>(const DateTime&) const = default;

  friend BinStream& operator<<(BinStream& out, const DateTime& time);
  friend BinStream& operator>>(BinStream& in, DateTime& time);

 private:
  static constexpr int kFirstYear = 1900;

  // In order of significance, which is how they compare.
  uint8_t mYear = 0;   ///< From kFirstYear.
  uint8_t mMonth = 0;  ///< From 0.
  uint8_t mDay = 0;
  uint8_t mHour = 0;
  uint8_t mMinute = 0;
  uint8_t mSecond = 0;
};

/// By the local time zone.
DateTime GetDateAndTime();
