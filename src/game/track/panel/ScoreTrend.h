#pragma once

#include <array>

/// Exaggerates a small difference of scores, so that a meter shows it; a large one stays as it is.
int ApplyDeltaCurve(int difference);

/// Tells how a difference of scores is moving. The track panel owns it.
class ScoreTrend {
 public:
  /// How far `value` is from the average of the latest ones. Frame 0 starts afresh.
  int GetTrend(int value, int frame);

 private:
  std::array<int, 20> mValues{};
};
