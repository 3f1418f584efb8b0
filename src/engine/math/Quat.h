#pragma once

/// A rotation as a quaternion: the form in which rotations are stored and blended.

#include "engine/math/Matrix.h"

namespace Vtn {

/// The identity by default.
struct Quat {
  float x = 0;
  float y = 0;
  float z = 0;
  float w = 1;

  static Quat FromMatrix(const Matrix3& rotation);
  /// Radians; see Rotation.h for the order of the turns.
  static Quat FromEuler(const Vector3& angles);
  /// Counter-clockwise about a unit axis.
  static Quat FromAxisAngle(const Vector3& axis, float radians);

  void Set(const Matrix3& rotation) { *this = FromMatrix(rotation); }
  void Set(const Vector3& angles) { *this = FromEuler(angles); }
  void Set(const Vector3& axis, float radians) { *this = FromAxisAngle(axis, radians); }

  constexpr bool operator==(const Quat&) const = default;
};

}  // namespace Vtn

/// Component arithmetic, for weighted blends that are normalised afterwards.
constexpr Vtn::Quat operator+(const Vtn::Quat& a, const Vtn::Quat& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr Vtn::Quat operator-(const Vtn::Quat& a, const Vtn::Quat& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr Vtn::Quat operator-(const Vtn::Quat& q) { return {-q.x, -q.y, -q.z, -q.w}; }
constexpr Vtn::Quat operator*(const Vtn::Quat& q, float s) {
  return {q.x * s, q.y * s, q.z * s, q.w * s};
}
constexpr Vtn::Quat operator*(float s, const Vtn::Quat& q) { return q * s; }

constexpr float Dot(const Vtn::Quat& a, const Vtn::Quat& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

/// q or -q, which are the same rotation: whichever is nearer to the reference.
constexpr Vtn::Quat Aligned(const Vtn::Quat& q, const Vtn::Quat& reference) {
  return Dot(q, reference) < 0 ? -q : q;
}

/// The opposite rotation of a unit quaternion.
constexpr Vtn::Quat Conjugate(const Vtn::Quat& q) { return {-q.x, -q.y, -q.z, q.w}; }

/// The rotation a followed by b, in the same order as for matrices.
Vtn::Quat operator*(const Vtn::Quat& a, const Vtn::Quat& b);
inline void Multiply(const Vtn::Quat& a, const Vtn::Quat& b, Vtn::Quat& out) { out = a * b; }

/// The vector turned by q.
Vector3 operator*(const Vector3& v, const Vtn::Quat& q);
inline void Multiply(const Vector3& v, const Vtn::Quat& q, Vector3& out) { out = v * q; }

/// The zero quaternion becomes the identity.
Vtn::Quat Normalized(const Vtn::Quat& q);
inline void Normalize(const Vtn::Quat& q, Vtn::Quat& out) { out = Normalized(q); }

/// The normalised linear blend along the shorter arc; exactly a at 0 and exactly b at 1.
Vtn::Quat Interp(const Vtn::Quat& a, const Vtn::Quat& b, float t);
inline void Interp(const Vtn::Quat& a, const Vtn::Quat& b, float t, Vtn::Quat& out) {
  out = Interp(a, b, t);
}
inline void FastInterp(const Vtn::Quat& a, const Vtn::Quat& b, float t, Vtn::Quat& out) {
  out = Interp(a, b, t);
}

/// Blends from q toward no rotation.
inline void IdentityInterp(const Vtn::Quat& q, float t, Vtn::Quat& out) {
  out = Interp(q, Vtn::Quat{}, t);
}
