#pragma once

#include <concepts>
#include <limits>

namespace Dideze {

/// A counter that wraps, such as a sequence number or a version. Two values are compared by the
/// shorter way round, so the order holds only among values less than half the range apart.
template <std::unsigned_integral T>
  requires(sizeof(T) < sizeof(int))
class LogicalClockTmpl {
 public:
  constexpr LogicalClockTmpl() = default;
  constexpr explicit LogicalClockTmpl(T value) : mValue(value) {}

  constexpr T GetValue() const { return mValue; }

  constexpr LogicalClockTmpl operator+(int steps) const {
    return LogicalClockTmpl(static_cast<T>(mValue + steps));
  }
  constexpr LogicalClockTmpl& operator++() { return *this = *this + 1; }
  constexpr LogicalClockTmpl operator++(int) {
    const LogicalClockTmpl before = *this;
    ++*this;
    return before;
  }

  /// The signed distance: positive when this value is the newer.
  constexpr int operator-(LogicalClockTmpl other) const {
    constexpr int kRange = std::numeric_limits<T>::max() + 1;
    const int distance = mValue - other.mValue;
    if (distance >= kRange / 2) return distance - kRange;
    if (distance <= -kRange / 2) return distance + kRange;
    return distance;
  }

  constexpr bool operator==(const LogicalClockTmpl&) const = default;
  constexpr auto operator<=>(LogicalClockTmpl other) const { return (*this - other) <=> 0; }

 private:
  T mValue = 0;
};

}  // namespace Dideze
