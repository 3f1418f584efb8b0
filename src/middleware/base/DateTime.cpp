#include "middleware/base/DateTime.h"

#include <ctime>

namespace Dideze {
namespace {

struct Field {
  int shift;
  int width;

  constexpr uint64_t Mask() const { return (uint64_t{1} << width) - 1; }
  constexpr uint64_t Pack(uint32_t part) const { return (part & Mask()) << shift; }
  constexpr uint32_t Unpack(uint64_t value) const { return value >> shift & Mask(); }
};

constexpr Field kSecond{0, 6};
constexpr Field kMinute{6, 6};
constexpr Field kHour{12, 5};
constexpr Field kDay{17, 5};
constexpr Field kMonth{22, 4};
constexpr Field kYear{26, 14};
constexpr Field kBeforeFirstYear{40, 2};

constexpr int kFirstYear = 1900;
constexpr int kLastYear = 9999;

}  // namespace

DateTime::DateTime(uint16_t year, uint8_t month, uint8_t day, uint8_t hour, uint8_t minute,
                   uint8_t second) {
  if (year > kLastYear || month < 1 || month > 12 || day < 1 || day > 31) return;
  mValue = kBeforeFirstYear.Pack(year < kFirstYear) | kYear.Pack(year) | kMonth.Pack(month) |
           kDay.Pack(day) | kHour.Pack(hour) | kMinute.Pack(minute) | kSecond.Pack(second);
}

DateTime DateTime::GetSystemTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  if (!localtime_r(&now, &local)) return Never;
  return DateTime(local.tm_year + kFirstYear, local.tm_mon + 1, local.tm_mday, local.tm_hour,
                  local.tm_min, local.tm_sec);
}

uint32_t DateTime::GetYear() const { return kYear.Unpack(mValue); }
uint32_t DateTime::GetMonth() const { return kMonth.Unpack(mValue); }
uint32_t DateTime::GetDay() const { return kDay.Unpack(mValue); }
uint32_t DateTime::GetHour() const { return kHour.Unpack(mValue); }
uint32_t DateTime::GetMinute() const { return kMinute.Unpack(mValue); }
uint32_t DateTime::GetSecond() const { return kSecond.Unpack(mValue); }

}  // namespace Dideze
