#pragma once

// What meshes are made of, and the work on it that needs no scene. The data compiler shares this.

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Geometry.h"

struct MeshVert {
  Vector3 pos;
  Vector3 norm = kAxisY;
  /// On a mesh with bones, the weights of the first four instead.
  Vtn::Color color;
  Vector2 tex;
  std::array<int16_t, 4> boneIndices{0, 1, 2, 3};

  float Weight(int bone) const { return std::array{color.r, color.g, color.b, color.a}[bone]; }
};

/// Three vertex indices, counter-clockwise as seen from the front.
using MeshFace = std::array<uint16_t, 3>;

/// A patch is a run of faces that is drawn as one batch, given by its length.
using MeshPatches = std::vector<uint8_t>;

/// Whether every index of the faces names one of so many vertices.
bool FacesFit(std::span<const MeshFace> faces, size_t numVerts);

/// Whether so many vertices and faces fit one patch.
bool PatchOkay(int numVerts, int numFaces);
/// Divides the faces into patches as they stand.
MeshPatches PatchInOrder(std::span<const MeshFace> faces);
/// Reorders the faces so that those of a patch share as many vertices as they can.
MeshPatches PatchByNeighbors(std::vector<MeshFace>& faces, std::span<const MeshVert> verts);

/// The box round the vertices, carried by `xfm`.
Box BoundingBox(std::span<const MeshVert> verts, const Transform& xfm = {});
/// The sphere about the middle of that box that holds them all.
Sphere BoundingSphere(std::span<const MeshVert> verts, const Transform& xfm = {});
/// The places of the vertices that lie on the rim of an open surface.
std::vector<Vector3> BoundaryPoints(std::span<const MeshVert> verts,
                                    std::span<const MeshFace> faces);
