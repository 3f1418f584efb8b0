#pragma once

/// Smooth curves through lists of position and rotation keys.

#include "engine/math/Keys.h"

/// The curve's slope at a key, per interval between keys; zero in a list of one key.
void SplineTangent(const Keys<Vector3>& keys, int index, Vector3& out);

/// The slope at s (0 to 1) of the cubic that leaves p0 with slope m0 and reaches p1 with slope m1.
void InterpTangent(const Vector3& p0, const Vector3& m0, const Vector3& p1, const Vector3& m1,
                   float s, Vector3& out);

/// The position at a frame, along a cubic curve or straight lines, held at either end. `tangent`,
/// if given, receives the direction of travel, not normalised. An empty list writes nothing.
void InterpVector(const Keys<Vector3>& keys, bool spline, float frame, Vector3& out,
                  Vector3* tangent);

/// The rotation at a frame; the curve runs on beyond either end. An empty list writes nothing.
void QuatSpline(const Keys<Vtn::Quat>& keys, float frame, Vtn::Quat& out);
