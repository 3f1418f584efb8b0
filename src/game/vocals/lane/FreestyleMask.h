#pragma once

// The meshes that mark where a singer may shout. Each is a copy of a mutable prototype, stretched
// along x from its origin. A prototype of the wrong shape gives none.

#include <memory>
#include <vector>

class RndMesh;

/// The prototype is a quad whose vertices 0 and 3 are its right end. The texture repeats.
std::unique_ptr<RndMesh> MakeMask(const RndMesh& prototype, float length);

/// The prototype is a strip of vertex pairs, from right to left, and the x of its first vertex is
/// the length of the texture. That runs forwards and backwards by turns, so that its coordinates
/// stay small however long the mask is. The pieces share their origin.
std::vector<std::unique_ptr<RndMesh>> MakeSegmentedMask(const RndMesh& prototype, float length);
