#pragma once

/// Making rotations, and converting between matrices, quaternions and Euler angles.
///
/// Euler angles are radians about x (pitch), y (roll) and z (heading), each counter-clockwise.
/// Roll is applied first, then pitch, then heading, so roll never changes where an object faces.

#include "engine/math/Matrix.h"
#include "engine/math/Quat.h"

/// With `fast`, the angles are rounded to the 256 steps of FastSin.
Vtn::Matrix3 MakeRotMatrix(const Vector3& angles, bool fast = false);
inline void MakeRotMatrix(const Vector3& angles, Vtn::Matrix3& out, bool fast) {
  out = MakeRotMatrix(angles, fast);
}

/// The quaternion is not normalised first.
Vtn::Matrix3 MakeRotMatrix(const Vtn::Quat& q);
inline void MakeRotMatrix(const Vtn::Quat& q, Vtn::Matrix3& out) { out = MakeRotMatrix(q); }

/// y along `forward` and z as near to `up` as can be. Rows that the two leave open are zero.
Vtn::Matrix3 MakeRotMatrix(const Vector3& forward, const Vector3& up);
inline void MakeRotMatrix(const Vector3& forward, const Vector3& up, Vtn::Matrix3& out) {
  out = MakeRotMatrix(forward, up);
}

/// The angles of a rotation without scale. Facing straight up or down, the roll is 0.
Vector3 MakeEuler(const Vtn::Matrix3& m);
inline void MakeEuler(const Vtn::Matrix3& m, Vector3& angles) { angles = MakeEuler(m); }

/// Splits a scaled rotation, so that it equals `Scaled(MakeRotMatrix(angles), scale)`.
void MakeEulerScale(const Vtn::Matrix3& m, Vector3& angles, Vector3& scale);

/// The rotation with each row's scale divided out. A zero row stays zero.
Vtn::Matrix3 Unscaled(const Vtn::Matrix3& m);

/// The shortest turn from the direction of a to that of b. Where there is no single one (they are
/// opposite, or one is zero) it is a half turn about z.
Vtn::Quat MakeRotQuat(const Vector3& a, const Vector3& b);
inline void MakeRotQuat(const Vector3& a, const Vector3& b, Vtn::Quat& out) {
  out = MakeRotQuat(a, b);
}

/// The shortest turn from a unit vector to the x axis.
void MakeRotQuatUnitX(const Vector3& v, Vtn::Quat& out);

/// Stands the rotation upright and keeps its heading.
void MakeVertical(Vtn::Matrix3& m);

/// m followed by a turn about a fixed axis.
void RotateAboutX(const Vtn::Matrix3& m, float radians, Vtn::Matrix3& out);
void RotateAboutZ(const Vtn::Matrix3& m, float radians, Vtn::Matrix3& out);

/// Blends two rotations along the shorter arc.
Vtn::Matrix3 Interp(const Vtn::Matrix3& a, const Vtn::Matrix3& b, float t);
inline void Interp(const Vtn::Matrix3& a, const Vtn::Matrix3& b, float t, Vtn::Matrix3& out) {
  out = Interp(a, b, t);
}
