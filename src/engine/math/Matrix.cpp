#include "engine/math/Matrix.h"

#include "engine/math/Rotation.h"

using Vtn::Matrix3;

Matrix3 Inverse(const Matrix3& m) {
  const float determinant = Determinant(m);
  const float s = determinant == 0 ? 0 : 1 / determinant;
  return Transposed({Cross(m.y, m.z) * s, Cross(m.z, m.x) * s, Cross(m.x, m.y) * s});
}

Matrix3 FastInverse(const Matrix3& m) {
  return Transposed({m.x / LengthSquared(m.x), m.y / LengthSquared(m.y), m.z / LengthSquared(m.z)});
}

Matrix3 Normalized(const Matrix3& m) { return MakeRotMatrix(m.y, m.z); }

Vector3 MakeScale(const Matrix3& m) {
  return {Length(m.x), Length(m.y), Determinant(m) > 0 ? Length(m.z) : -Length(m.z)};
}
