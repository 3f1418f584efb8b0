#include "engine/math/Scalar.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace {

constexpr int kSineSteps = 4096;
constexpr int kFastSineSteps = 256;

/// The power series, so that the table owes nothing to the machine's math library.
constexpr double SeriesSine(double radians) {
  double term = radians;
  double sum = term;
  for (int power = 3; power < 25; power += 2) {
    term *= -radians * radians / (power * (power - 1));
    sum += term;
  }
  return sum;
}

/// One whole turn, both ends included.
constexpr auto kSineTable = [] {
  constexpr int kHalf = kSineSteps / 2;
  std::array<float, kSineSteps + 1> table{};
  for (int step = 1; step <= kHalf / 2; ++step) {
    const auto value = static_cast<float>(SeriesSine(step * std::numbers::pi / kHalf));
    table[step] = table[kHalf - step] = value;
    table[kHalf + step] = table[kSineSteps - step] = -value;
  }
  return table;
}();

/// The angle's magnitude in table steps; 0 for one too large to mean anything, or NaN.
double ToSteps(float radians, int stepsPerTurn) {
  constexpr double kLimit = 1e18;
  const double steps = std::fabs(radians) * (stepsPerTurn / (2 * std::numbers::pi));
  return steps < kLimit ? steps : 0;
}

}  // namespace

float WrapAngle(float radians) {
  const float remainder = std::fmod(radians + kPi, kTwoPi);
  return remainder < 0 ? remainder + kPi : remainder - kPi;
}

float InterpAng(float a, float b, float t) { return a + t * WrapAngle(b - a); }

float Sine(float radians) {
  const double steps = ToSteps(radians, kSineSteps);
  const auto whole = static_cast<int64_t>(steps);
  const auto index = whole % kSineSteps;
  const auto fraction = static_cast<float>(steps - static_cast<double>(whole));
  const float value = Interp(kSineTable[index], kSineTable[index + 1], fraction);
  return radians < 0 ? -value : value;
}

float FastSin(float radians) {
  const auto step = static_cast<int64_t>(ToSteps(radians, kFastSineSteps) + 0.5) % kFastSineSteps;
  const float value = kSineTable[step * (kSineSteps / kFastSineSteps)];
  return radians < 0 ? -value : value;
}

float DbToRatio(float db) { return db <= kSilentDb ? 0 : std::pow(10.0f, db / 20); }

float RatioToDb(float ratio) { return ratio <= 0 ? kSilentDb : 20 * std::log10(ratio); }
