#pragma once

/// Constants and functions of single numbers: angles, blending, table sines and decibels.

inline constexpr float kPi = 3.1415927f;
inline constexpr float kTwoPi = 2 * kPi;
inline constexpr float kHalfPi = kPi / 2;
inline constexpr float kRadiansPerDegree = 0.017453292f;
inline constexpr float kDegreesPerRadian = 57.295776f;

/// The level at and below which nothing is heard.
inline constexpr float kSilentDb = -96;

constexpr float Interp(float a, float b, float t) { return a + t * (b - a); }
constexpr void Interp(float a, float b, float t, float& out) { out = Interp(a, b, t); }

/// A switch holds its earlier state until the blend is complete.
constexpr void Interp(bool a, bool b, float t, bool& out) { out = t >= 1 ? b : a; }

/// Eases from 0 to 1 as `t` does, starting and ending gently.
constexpr float SmoothStep(float t) { return t * t * (3 - 2 * t); }

/// The nearest value from `low` to `high`. Unlike std::clamp it takes limits that come from data:
/// where they cross, and for a NaN, it gives `low`.
constexpr float Limit(float value, float low, float high) {
  const float capped = high < value ? high : value;
  return low < capped ? capped : low;
}

/// The least multiple of `step` that is not below `value`, which is not negative.
constexpr int RoundUp(int value, int step) { return (value + step - 1) / step * step; }

/// The remainder in [0, divisor), also for a negative value.
constexpr int Mod(int value, int divisor) {
  const int remainder = value % divisor;
  return remainder < 0 ? remainder + divisor : remainder;
}

/// Truncates toward zero. Unlike a cast it is defined for all values: it saturates, and NaN is 0.
constexpr int TruncateToInt(float value) {
  constexpr float kLargest = 2147483520.0f;
  if (value > kLargest) return static_cast<int>(kLargest);
  if (value < -kLargest) return -static_cast<int>(kLargest);
  return value == value ? static_cast<int>(value) : 0;
}

/// The same direction as an angle from -pi to pi.
float WrapAngle(float radians);

/// Blends two angles the shorter way round. The result is not wrapped.
float InterpAng(float a, float b, float t);

/// Interpolated from a table: within a millionth of the true value, and the same on every machine.
float Sine(float radians);
inline float Cosine(float radians) { return Sine(radians + kHalfPi); }

/// The value at the nearest of 256 steps round the circle.
float FastSin(float radians);
inline float FastCos(float radians) { return FastSin(radians + kHalfPi); }

/// Converts between decibels and an amplitude ratio; kSilentDb stands for the ratio 0.
float DbToRatio(float db);
float RatioToDb(float ratio);
