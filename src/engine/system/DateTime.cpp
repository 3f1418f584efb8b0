#include "engine/system/DateTime.h"

#include <ctime>

#include "engine/os/BinStream.h"
#include "engine/system/MakeString.h"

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
  return MakeString("%02d/%02d/%04d", Month(), Day(), Year());
}

BinStream& operator<<(BinStream& out, const DateTime& time) {
  return out << time.mSecond << time.mMinute << time.mHour << time.mDay << time.mMonth
             << time.mYear;
}

BinStream& operator>>(BinStream& in, DateTime& time) {
  return in >> time.mSecond >> time.mMinute >> time.mHour >> time.mDay >> time.mMonth >> time.mYear;
}

DateTime GetDateAndTime() {
  constexpr int kTmFirstYear = 1900;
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
