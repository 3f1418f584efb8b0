#include "engine/system/DateTime.h"

#include <langinfo.h>
#include <locale.h>

#include <algorithm>
#include <ctime>

#include "engine/os/BinStream.h"

namespace {

constexpr int kTmFirstYear = 1900;

/// The date format of the user's locale, with the whole year.
std::string DateFormat() {
  const locale_t locale = newlocale(LC_TIME_MASK, "", nullptr);
  if (!locale) return "%Y-%m-%d";
  std::string format = nl_langinfo_l(D_FMT, locale);
  freelocale(locale);
  if (const size_t year = format.find("%y"); year != std::string::npos) format[year + 1] = 'Y';
  // The fonts may lack the signs between the numbers.
  const auto isAscii = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
  return std::ranges::all_of(format, isAscii) ? format : "%Y-%m-%d";
}

}  // namespace

DateTime::DateTime(int year, int month, int day, int hour, int minute, int second)
    : mYear(year - kFirstYear),
      mMonth(month - 1),
      mDay(day),
      mHour(hour),
      mMinute(minute),
      mSecond(second) {}

int32_t DateTime::ToCode() const {
  constexpr int kCodeFirstYear = 2000;
  constexpr int kCodeDaysPerMonth = 32;
  const int64_t months = (Year() - kCodeFirstYear) * 12 + Month();
  const int64_t days = months * kCodeDaysPerMonth + mDay;
  return static_cast<int32_t>(((days * 24 + mHour) * 60 + mMinute) * 60 + mSecond);
}

std::string DateTime::ToDateString() const {
  std::tm date{};
  date.tm_year = Year() - kTmFirstYear;
  date.tm_mon = mMonth;
  date.tm_mday = mDay;
  char text[64];
  return {text, std::strftime(text, sizeof(text), DateFormat().c_str(), &date)};
}

BinStream& operator<<(BinStream& out, const DateTime& time) {
  return out << time.mSecond << time.mMinute << time.mHour << time.mDay << time.mMonth
             << time.mYear;
}

BinStream& operator>>(BinStream& in, DateTime& time) {
  return in >> time.mSecond >> time.mMinute >> time.mHour >> time.mDay >> time.mMonth >> time.mYear;
}

DateTime GetDateAndTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return {local.tm_year + kTmFirstYear,
          local.tm_mon + 1,
          local.tm_mday,
          local.tm_hour,
          local.tm_min,
          local.tm_sec};
}
