#include "engine/math/Quat.h"

#include "engine/math/Rotation.h"

using Vtn::Quat;

Quat Quat::FromMatrix(const Matrix3& m) {
  // Solves for a component that is sure to be large, and derives the others from it.
  const float trace = m.x.x + m.y.y + m.z.z;
  const auto scaled = [](const Quat& q, float largest) { return q * (0.5f / std::sqrt(largest)); };
  if (trace > 0) {
    const float w = 1 + trace;
    return scaled({m.y.z - m.z.y, m.z.x - m.x.z, m.x.y - m.y.x, w}, w);
  }
  if (m.x.x >= m.y.y && m.x.x >= m.z.z) {
    const float x = 1 + m.x.x - m.y.y - m.z.z;
    return scaled({x, m.x.y + m.y.x, m.x.z + m.z.x, m.y.z - m.z.y}, x);
  }
  if (m.y.y >= m.z.z) {
    const float y = 1 + m.y.y - m.x.x - m.z.z;
    return scaled({m.x.y + m.y.x, y, m.y.z + m.z.y, m.z.x - m.x.z}, y);
  }
  const float z = 1 + m.z.z - m.x.x - m.y.y;
  return scaled({m.x.z + m.z.x, m.y.z + m.z.y, z, m.x.y - m.y.x}, z);
}

Quat Quat::FromEuler(const Vector3& angles) {
  return FromAxisAngle(kAxisY, angles.y) * FromAxisAngle(kAxisX, angles.x) *
         FromAxisAngle(kAxisZ, angles.z);
}

Quat Quat::FromAxisAngle(const Vector3& axis, float radians) {
  const Vector3 v = axis * Sine(radians / 2);
  return {v.x, v.y, v.z, Cosine(radians / 2)};
}

Quat operator*(const Quat& a, const Quat& b) {
  const Vector3 av{a.x, a.y, a.z};
  const Vector3 bv{b.x, b.y, b.z};
  const Vector3 v = a.w * bv + b.w * av + Cross(bv, av);
  return {v.x, v.y, v.z, a.w * b.w - Dot(av, bv)};
}

Vector3 operator*(const Vector3& v, const Quat& q) { return v * MakeRotMatrix(q); }

Quat Normalized(const Quat& q) {
  const float length = std::sqrt(Dot(q, q));
  return length == 0 ? Quat{} : q * (1 / length);
}

Quat Interp(const Quat& a, const Quat& b, float t) {
  if (t == 0) return a;
  if (t == 1) return b;
  return Normalized(a + t * (Aligned(b, a) - a));
}
