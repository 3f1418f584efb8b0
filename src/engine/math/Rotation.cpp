#include "engine/math/Rotation.h"

using Vtn::Matrix3;
using Vtn::Quat;

namespace {

/// At or below this half-angle cosine, two directions count as opposite.
constexpr float kOppositeCosine = 1e-7f;
constexpr Quat kHalfTurnAboutZ{0, 0, 1, 0};

/// Below this cosine of the pitch, roll and heading cannot be told apart.
constexpr float kVerticalCosine = 3e-4f;

struct Turn {
  float sine;
  float cosine;
};

Turn MakeTurn(float radians, bool fast) {
  return fast ? Turn{FastSin(radians), FastCos(radians)}
              : Turn{std::sin(radians), std::cos(radians)};
}

Matrix3 DivideRows(const Matrix3& m, const Vector3& scale) {
  const auto reciprocal = [](float value) { return value == 0 ? 0 : 1 / value; };
  return Scaled(m, {reciprocal(scale.x), reciprocal(scale.y), reciprocal(scale.z)});
}

}  // namespace

Matrix3 MakeRotMatrix(const Vector3& angles, bool fast) {
  const Turn pitch = MakeTurn(angles.x, fast);
  const Turn roll = MakeTurn(angles.y, fast);
  const Turn heading = MakeTurn(angles.z, fast);
  const Vector3 right{heading.cosine, heading.sine, 0};
  const Vector3 forward{-pitch.cosine * heading.sine, pitch.cosine * heading.cosine, pitch.sine};
  const Vector3 up{pitch.sine * heading.sine, -pitch.sine * heading.cosine, pitch.cosine};
  return {roll.cosine * right - roll.sine * up, forward, roll.sine * right + roll.cosine * up};
}

Matrix3 MakeRotMatrix(const Quat& q) {
  const float xx = 2 * q.x * q.x, yy = 2 * q.y * q.y, zz = 2 * q.z * q.z;
  const float xy = 2 * q.x * q.y, xz = 2 * q.x * q.z, yz = 2 * q.y * q.z;
  const float wx = 2 * q.w * q.x, wy = 2 * q.w * q.y, wz = 2 * q.w * q.z;
  return {{1 - yy - zz, xy + wz, xz - wy},
          {xy - wz, 1 - xx - zz, yz + wx},
          {xz + wy, yz - wx, 1 - xx - yy}};
}

Matrix3 MakeRotMatrix(const Vector3& forward, const Vector3& up) {
  const Vector3 y = Normalized(forward);
  const Vector3 x = Normalized(Cross(y, up));
  return {x, y, Cross(x, y)};
}

Vector3 MakeEuler(const Matrix3& m) {
  const float level = Length(Vector2{m.y.x, m.y.y});
  const float pitch = std::atan2(m.y.z, level);
  if (level <= kVerticalCosine * std::fabs(m.y.z)) return {pitch, 0, std::atan2(m.x.y, m.x.x)};
  return {pitch, std::atan2(-m.x.z, m.z.z), std::atan2(-m.y.x, m.y.y)};
}

void MakeEulerScale(const Matrix3& m, Vector3& angles, Vector3& scale) {
  scale = MakeScale(m);
  // A flattened matrix has no handedness, so the sign of its z scale says nothing of its turn.
  if (Determinant(m) == 0) scale.z = std::fabs(scale.z);
  angles = MakeEuler(DivideRows(m, scale));
}

Matrix3 Unscaled(const Matrix3& m) { return DivideRows(m, MakeScale(m)); }

Quat MakeRotQuat(const Vector3& a, const Vector3& b) {
  const float lengths = std::sqrt(LengthSquared(a) * LengthSquared(b));
  if (lengths == 0) return kHalfTurnAboutZ;
  const float halfCosine = std::sqrt(0.5f + 0.5f * Dot(a, b) / lengths);
  if (!(halfCosine > kOppositeCosine)) return kHalfTurnAboutZ;
  const Vector3 axis = Cross(a, b) * (0.5f / (lengths * halfCosine));
  return {axis.x, axis.y, axis.z, halfCosine};
}

void MakeRotQuatUnitX(const Vector3& v, Quat& out) {
  const float halfCosine = std::sqrt(0.5f * v.x + 0.5f);
  out = halfCosine > kOppositeCosine
            ? Quat{0, v.z * 0.5f / halfCosine, -v.y * 0.5f / halfCosine, halfCosine}
            : kHalfTurnAboutZ;
}

void MakeVertical(Matrix3& m) {
  m.z = kAxisZ;
  m.y = Normalized(Vector3{m.y.x, m.y.y, 0});
  m.x = Cross(m.y, m.z);
}

void RotateAboutX(const Matrix3& m, float radians, Matrix3& out) {
  const float s = Sine(radians);
  const float c = Cosine(radians);
  out = m * Matrix3{kAxisX, {0, c, s}, {0, -s, c}};
}

void RotateAboutZ(const Matrix3& m, float radians, Matrix3& out) {
  const float s = Sine(radians);
  const float c = Cosine(radians);
  out = m * Matrix3{{c, s, 0}, {-s, c, 0}, kAxisZ};
}

Matrix3 Interp(const Matrix3& a, const Matrix3& b, float t) {
  return MakeRotMatrix(Interp(Quat::FromMatrix(a), Quat::FromMatrix(b), t));
}
