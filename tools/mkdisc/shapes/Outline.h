#pragma once

// Lines through points in a plane: the rims of flat shapes and the profiles of solid ones.

#include <vector>

#include "engine/math/Vector.h"
#include "engine/rnd/mesh/MeshGeometry.h"

namespace mkdisc {

/// A closed outline ends on its first point.
using Outline = std::vector<Vector2>;

struct OutlinePoint {
  Vector2 pos;
  Vector2 normal;   ///< To the left of the way that the outline runs.
  float along = 0;  ///< From 0 to 1, by length.
};

/// The closed outline through the corners, running clockwise.
Outline Clockwise(Outline corners);
/// Replaces each corner by an arc, whose radius is less where the edges are too short for it.
Outline RoundCorners(const Outline& outline, float radius);
/// The outline with normals. A sharp corner comes twice, once for each of its edges.
std::vector<OutlinePoint> Shade(const Outline& outline);
/// Fills a closed, clockwise outline. Empty for one that crosses itself.
std::vector<MeshFace> Triangulate(const Outline& outline);

}  // namespace mkdisc
