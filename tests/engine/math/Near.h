#pragma once

#include <gmock/gmock.h>

#include <ostream>

#include "engine/math/Transform.h"

inline void PrintTo(const Vector3& v, std::ostream* out) {
  *out << '(' << v.x << ' ' << v.y << ' ' << v.z << ')';
}

inline bool IsNear(const Vector3& a, const Vector3& b) { return Distance(a, b) < 1e-4f; }
inline bool IsNear(const Vtn::Matrix3& a, const Vtn::Matrix3& b) {
  return IsNear(a.x, b.x) && IsNear(a.y, b.y) && IsNear(a.z, b.z);
}
inline bool IsNear(const Transform& a, const Transform& b) {
  return IsNear(a.m, b.m) && IsNear(a.v, b.v);
}

/// Matches a vector, matrix or transform to within rounding.
MATCHER_P(Near, expected, "") { return IsNear(arg, expected); }
