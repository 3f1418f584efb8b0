#pragma once

// The notations of scene sources. Given no values, each gives its type's default.

#include <cstdint>
#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Quat.h"
#include "engine/math/Transform.h"
#include "mkdisc/scene/Layout.h"

namespace mkdisc {

/// The one value; an error when there are more.
DataNode ReadOne(const Values& values, const DataNode& fallback);
/// Unlike a script, refuses a number with a fraction.
int ReadInteger(const Values& values);
/// Exactly `count` numbers; by default zeros.
std::vector<float> ReadFloats(const Values& values, size_t count);
Vector3 ReadVector3(const Values& values);
/// r g b, r g b a, "#rrggbb" or "#rrggbbaa"; by default white.
Vtn::Color ReadColor(const Values& values);
/// x y z w, or three Euler angles in degrees.
Vtn::Quat ReadQuat(const Values& values);
/// Any of (pos x y z), (rot x y z) in degrees, (scale s) or (scale x y z); or twelve numbers.
Transform ReadTransform(const Values& values);
/// Numbers from 0 to 255, and texts of hexadecimal digits.
std::vector<uint8_t> ReadBytes(const Values& values);

}  // namespace mkdisc
