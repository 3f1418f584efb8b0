#pragma once

/// The 3x3 matrix of a rotation, possibly scaled. Vectors are rows, so `v * a * b` applies a and
/// then b, and the rows of a matrix are the images of the three axes.

#include "engine/math/Vector.h"

namespace Vtn {

/// The identity by default.
struct Matrix3 {
  Vector3 x = kAxisX;
  Vector3 y = kAxisY;
  Vector3 z = kAxisZ;

  constexpr Vector3& operator[](int row) { return row == 0 ? x : row == 1 ? y : z; }
  constexpr const Vector3& operator[](int row) const { return row == 0 ? x : row == 1 ? y : z; }
  constexpr bool operator==(const Matrix3&) const = default;
};

}  // namespace Vtn

constexpr Vector3 operator*(const Vector3& v, const Vtn::Matrix3& m) {
  return v.x * m.x + v.y * m.y + v.z * m.z;
}
constexpr Vtn::Matrix3 operator*(const Vtn::Matrix3& a, const Vtn::Matrix3& b) {
  return {a.x * b, a.y * b, a.z * b};
}
constexpr void Multiply(const Vector3& v, const Vtn::Matrix3& m, Vector3& out) { out = v * m; }
constexpr void Multiply(const Vtn::Matrix3& a, const Vtn::Matrix3& b, Vtn::Matrix3& out) {
  out = a * b;
}

/// Each row multiplied by its own factor: the scale is applied first, then m.
constexpr Vtn::Matrix3 Scaled(const Vtn::Matrix3& m, const Vector3& scale) {
  return {m.x * scale.x, m.y * scale.y, m.z * scale.z};
}

constexpr Vtn::Matrix3 Transposed(const Vtn::Matrix3& m) {
  return {{m.x.x, m.y.x, m.z.x}, {m.x.y, m.y.y, m.z.y}, {m.x.z, m.y.z, m.z.z}};
}
constexpr void Transpose(const Vtn::Matrix3& m, Vtn::Matrix3& out) { out = Transposed(m); }

constexpr float Determinant(const Vtn::Matrix3& m) { return Dot(Cross(m.x, m.y), m.z); }

/// The general inverse; all zeros for a matrix that has none.
Vtn::Matrix3 Inverse(const Vtn::Matrix3& m);
inline void Invert(const Vtn::Matrix3& m, Vtn::Matrix3& out) { out = Inverse(m); }

/// The inverse of a matrix whose rows are perpendicular and not zero.
Vtn::Matrix3 FastInverse(const Vtn::Matrix3& m);
inline void FastInvert(const Vtn::Matrix3& m, Vtn::Matrix3& out) { out = FastInverse(m); }

/// The pure rotation that keeps the direction of the y row, with z as near to the z row as can be.
Vtn::Matrix3 Normalized(const Vtn::Matrix3& m);
inline void Normalize(const Vtn::Matrix3& m, Vtn::Matrix3& out) { out = Normalized(m); }

/// The length of each row; z is negated unless the rows are right-handed.
Vector3 MakeScale(const Vtn::Matrix3& m);
inline void MakeScale(const Vtn::Matrix3& m, Vector3& scale) { scale = MakeScale(m); }
