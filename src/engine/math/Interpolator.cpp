#include "engine/math/Interpolator.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kMinRun = 0.000001f;

/// Straight to within rounding, without the 0 / 0 of a severity of 0.
constexpr float kMinSeverity = 0.0001f;

}  // namespace

void LinearInterpolator::Reset(float y0, float y1, float x0, float x1) {
  const float run = x1 - x0;
  mSlope = std::fabs(run) < kMinRun ? 0 : (y1 - y0) / run;
  mIntercept = y0 - x0 * mSlope;
}

ATanInterpolator::ATanInterpolator(float y0, float y1, float x0, float x1, float severity) {
  const float reach = std::max(std::fabs(severity), kMinSeverity);
  mInput.Reset(-reach, reach, x0, x1);
  mScale = (y1 - y0) / (2 * std::atan(reach));
  mMiddle = y0 + (y1 - y0) / 2;
}

float ATanInterpolator::Eval(float x) const { return std::atan(mInput.Eval(x)) * mScale + mMiddle; }
