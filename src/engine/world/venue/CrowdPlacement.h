#pragma once

// Where a crowd's members stand, and of which type each is. These draw on the program's shared
// random numbers.

#include <span>
#include <vector>

#include "engine/rnd/mesh/MeshGeometry.h"

/// Up to `count` random points of a surface, carried by `xfm` and at least `spacing` apart.
std::vector<Vector3> ScatterPoints(std::span<const MeshVert> verts, std::span<const MeshFace> faces,
                                   const Transform& xfm, int count, float spacing);

/// A type for each of so many members, in runs as long as the types' densities. Their sum must be
/// above 0.
std::vector<int> ShareOutTypes(std::span<const float> densities, int numMembers);

/// Swaps the members' types so that those of one type stand far apart.
void SpreadTypes(std::span<const Vector3> points, std::span<int> types, int numTypes);
