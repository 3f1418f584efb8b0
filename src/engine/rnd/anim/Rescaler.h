#pragma once

#include "engine/math/Rotation.h"

/// Replaces the scale of a rotation, frame after frame. A scale of zero or below cannot be divided
/// out of the rows again, so it remembers the rotation that went into its last result.
class Rescaler {
 public:
  Vtn::Matrix3 WithScale(const Vtn::Matrix3& m, const Vector3& scale) {
    if (m != mResult && Determinant(m) != 0) mRotation = Unscaled(m);
    mResult = Scaled(mRotation, scale);
    return mResult;
  }

 private:
  Vtn::Matrix3 mRotation;
  Vtn::Matrix3 mResult;
};
