#include "engine/math/Spline.h"

namespace {

Vector3 Slope(const Keys<Vector3>& keys, int index) {
  const int last = static_cast<int>(keys.size()) - 1;
  const auto change = [&](int from, int to) { return keys[to].value - keys[from].value; };
  if (last < 2) return change(0, last);
  if (index == 0) return 1.5f * change(0, 1) - 0.25f * change(0, 2);
  if (index == last) return 1.5f * change(last - 1, last) - 0.25f * change(last - 2, last);
  return 0.5f * change(index - 1, index + 1);
}

Vector3 Hermite(const Vector3& p0, const Vector3& m0, const Vector3& p1, const Vector3& m1,
                float t) {
  const float t2 = t * t;
  const float t3 = t2 * t;
  return (2 * t3 - 3 * t2 + 1) * p0 + (t3 - 2 * t2 + t) * m0 + (3 * t2 - 2 * t3) * p1 +
         (t3 - t2) * m1;
}

Vector3 DirectionAtKey(const Keys<Vector3>& keys, bool spline, int index) {
  const int last = static_cast<int>(keys.size()) - 1;
  if (last == 0) return kAxisY;
  if (spline) return Slope(keys, index);
  const int from = std::min(index, last - 1);
  return keys[from + 1].value - keys[from].value;
}

}  // namespace

void SplineTangent(const Keys<Vector3>& keys, int index, Vector3& out) { out = Slope(keys, index); }

void InterpTangent(const Vector3& p0, const Vector3& m0, const Vector3& p1, const Vector3& m1,
                   float s, Vector3& out) {
  const float s2 = s * s;
  out = (6 * s2 - 6 * s) * p0 + (3 * s2 - 4 * s + 1) * m0 + (6 * s - 6 * s2) * p1 +
        (3 * s2 - 2 * s) * m1;
}

void InterpVector(const Keys<Vector3>& keys, bool spline, float frame, Vector3& out,
                  Vector3* tangent) {
  const auto [prev, next, t] = keys.BracketAt(frame);
  if (!prev) return;
  const int index = keys.IndexOf(prev);
  if (prev == next || !spline) {
    out = Interp(prev->value, next->value, t);
    if (tangent) *tangent = DirectionAtKey(keys, spline, index);
    return;
  }
  const Vector3 m0 = Slope(keys, index);
  const Vector3 m1 = Slope(keys, index + 1);
  out = Hermite(prev->value, m0, next->value, m1, t);
  if (tangent) InterpTangent(prev->value, m0, next->value, m1, t, *tangent);
}

void QuatSpline(const Keys<Vtn::Quat>& keys, float frame, Vtn::Quat& out) {
  if (keys.empty()) return;
  const auto [low, high, t] = keys.Bisect(frame);
  if (low == high) {
    out = low->value;
    return;
  }
  const Vtn::Quat& q1 = low->value;
  const Vtn::Quat q0 = Aligned((low == &keys.front() ? low : low - 1)->value, q1);
  const Vtn::Quat q2 = Aligned(high->value, q1);
  const Vtn::Quat q3 = Aligned((high == &keys.back() ? high : high + 1)->value, q1);
  const float t2 = t * t;
  const float t3 = t2 * t;
  out = Normalized(0.5f * ((-t3 + 2 * t2 - t) * q0 + (3 * t3 - 5 * t2 + 2) * q1 +
                           (-3 * t3 + 4 * t2 + t) * q2 + (t3 - t2) * q3));
}
