#pragma once

/// Where an object is: a rotation, which may carry scale, and then a position. `local * parent`
/// is the world transform, and `point * transform` carries a point out of the object's space.

#include "engine/math/Matrix.h"
#include "engine/math/Rotation.h"

/// The identity by default.
struct Transform {
  Vtn::Matrix3 m;
  Vector3 v;

  /// Turns the y axis toward the target, keeping the position and dropping any scale.
  void LookAt(const Vector3& target, const Vector3& up) { m = MakeRotMatrix(target - v, up); }

  constexpr bool operator==(const Transform&) const = default;
};

constexpr Vector3 operator*(const Vector3& point, const Transform& t) { return point * t.m + t.v; }
constexpr Transform operator*(const Transform& a, const Transform& b) {
  return {a.m * b.m, a.v * b};
}
constexpr void Multiply(const Vector3& point, const Transform& t, Vector3& out) { out = point * t; }
constexpr void Multiply(const Transform& a, const Transform& b, Transform& out) { out = a * b; }

inline Transform Inverse(const Transform& t) {
  const Vtn::Matrix3 m = Inverse(t.m);
  return {m, -t.v * m};
}
inline void Invert(const Transform& t, Transform& out) { out = Inverse(t); }

/// The inverse of a transform whose axes are perpendicular and not zero.
inline Transform FastInverse(const Transform& t) {
  const Vtn::Matrix3 m = FastInverse(t.m);
  return {m, -t.v * m};
}
inline void FastInvert(const Transform& t, Transform& out) { out = FastInverse(t); }

/// Blends two transforms without scale.
inline Transform Interp(const Transform& a, const Transform& b, float t) {
  return {Interp(a.m, b.m, t), Interp(a.v, b.v, t)};
}
