#pragma once

/// Curves from (x0, y0) to (x1, y1), for fades and eased motion. Neither clamps its input.

/// A straight line; level at y0 when x0 and x1 are all but equal.
class LinearInterpolator {
 public:
  LinearInterpolator() = default;
  LinearInterpolator(float y0, float y1, float x0, float x1) { Reset(y0, y1, x0, x1); }

  void Reset(float y0, float y1, float x0, float x1);
  float Eval(float x) const { return mSlope * x + mIntercept; }

 private:
  float mSlope = 0;
  float mIntercept = 0;
};

/// An S-curve that eases in and out. The higher the severity, the more of the change falls in the
/// middle; at 0 it is a straight line.
class ATanInterpolator {
 public:
  ATanInterpolator(float y0, float y1, float x0, float x1, float severity);

  float Eval(float x) const;

 private:
  LinearInterpolator mInput;
  float mScale = 0;
  float mMiddle = 0;
};
