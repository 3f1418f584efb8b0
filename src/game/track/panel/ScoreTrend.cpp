#include "game/track/panel/ScoreTrend.h"

#include <cmath>
#include <cstdint>
#include <numeric>

#include "engine/math/Scalar.h"

int ApplyDeltaCurve(int difference) {
  constexpr int kRange = 10'000;
  if (difference <= -kRange || difference >= kRange) return difference;
  return static_cast<int>(kRange * std::sin(kHalfPi * difference / kRange));
}

int ScoreTrend::GetTrend(int value, int frame) {
  if (frame == 0) mValues.fill(value);
  mValues[frame % mValues.size()] = value;
  const int64_t sum = std::accumulate(mValues.begin(), mValues.end(), int64_t{0});
  return static_cast<int>(value - sum / std::ssize(mValues));
}
