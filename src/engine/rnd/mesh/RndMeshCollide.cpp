// A mesh's collision volume, and the questions that it answers.

#include <algorithm>

#include "engine/math/BSPTree.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/system/Debug.h"

namespace {

/// A chain of six planes, solid behind the last.
std::unique_ptr<BSPNode> MakeBoxTree(const Box& box) {
  const std::array planes{Plane::Through(box.max, kAxisX),  Plane::Through(box.max, kAxisY),
                          Plane::Through(box.max, kAxisZ),  Plane::Through(box.min, -kAxisX),
                          Plane::Through(box.min, -kAxisY), Plane::Through(box.min, -kAxisZ)};
  std::unique_ptr<BSPNode> tree;
  std::unique_ptr<BSPNode>* link = &tree;
  for (const Plane& plane : planes) {
    *link = std::make_unique<BSPNode>();
    (*link)->plane = plane;
    link = &(*link)->back;
  }
  return tree;
}

/// Null unless the faces enclose a solid.
std::unique_ptr<BSPNode> MakeFaceTree(std::span<const MeshVert> verts,
                                      std::span<const MeshFace> faces) {
  if (!FacesFit(faces, verts.size())) return nullptr;
  std::vector<BSPFace> surface;
  for (auto face = faces.rbegin(); face != faces.rend(); ++face) {
    const auto [a, b, c] = *face;
    surface.emplace_back().Set(verts[a].pos, verts[b].pos, verts[c].pos);
  }
  std::unique_ptr<BSPNode> tree;
  if (!MakeBSPTree(tree, std::move(surface), 0) || !tree) return nullptr;
  return CheckBSPTree(tree.get(), BoundingBox(verts)) ? std::move(tree) : nullptr;
}

}  // namespace

void RndMesh::SetVolume(Volume volume) {
  if (!OwnsGeometry()) return mGeomOwner->SetVolume(volume);
  mVolume = volume;
  mTree.reset();
  if (mVerts.empty() || mFaces.empty()) return;
  if (volume == kVolumeBox) mTree = MakeBoxTree(BoundingBox(mVerts));
  if (volume == kVolumeBSP) mTree = MakeFaceTree(mVerts, mFaces);
  if (volume == kVolumeBSP && !mTree) mVolume = kVolumeEmpty;
}

RndDrawable* RndMesh::CollideShowing(const Segment& segment, float& dist, Plane& plane) {
  const Segment local = segment * FastInverse(WorldXfm());
  const BSPNode* tree = mGeomOwner->mTree.get();
  const bool hit = tree ? Intersect(local, tree, dist, plane) && dist != 0
                        : GetVolume() == kVolumeTriangles && CollideFaces(local, dist, plane);
  if (!hit) return nullptr;
  plane = plane * WorldXfm();
  return this;
}

bool RndMesh::CollideFaces(Segment segment, float& dist, Plane& plane) const {
  const VertVector& verts = Verts();
  if (!FacesFit(Faces(), verts.size())) return false;
  bool hit = false;
  dist = 1;
  for (const auto& [a, b, c] : Faces()) {
    const Triangle triangle = Triangle::FromCorners(verts[a].pos, verts[b].pos, verts[c].pos);
    float t = 0;
    if (!Intersect(segment, triangle, false, t)) continue;
    // With the segment cut short here, any later hit is nearer.
    segment.end = segment.At(t);
    dist *= t;
    plane = Plane::Through(triangle.origin, triangle.normal);
    hit = true;
  }
  return hit;
}

int RndMesh::CollidePlane(const Plane& plane) {
  if (const int side = RndDrawable::CollidePlane(plane); side != kAcrossPlane) return side;
  if (GetVolume() != kVolumeTriangles || !FacesFit(Faces(), Verts().size())) return kAcrossPlane;
  if (Faces().empty()) return kBehindPlane;

  const Plane local = plane * FastInverse(WorldXfm());
  const int side = CollidePlane(Faces().front(), local);
  const auto agrees = [&](const Face& face) { return CollidePlane(face, local) == side; };
  return std::ranges::all_of(Faces(), agrees) ? side : kAcrossPlane;
}

int RndMesh::CollidePlane(const Face& face, const Plane& plane) const {
  const auto inFront = [&](uint16_t index) { return plane.Dot(Verts()[index].pos) >= 0; };
  if (std::ranges::all_of(face, inFront)) return kInFrontOfPlane;
  return std::ranges::none_of(face, inFront) ? kBehindPlane : kAcrossPlane;
}

bool RndMesh::OnPointCollide(float x, float y, float z) {
  const Transform& world = WorldXfm();
  return Intersect((Vector3{x, y, z} - world.v) * Transposed(world.m), mGeomOwner->mTree.get());
}

/// Tells how well the rim of this mesh meets each of the others, to find cracks between them.
void RndMesh::OnCompareEdgeVerts(DataArrayPtr meshes) {
  const std::vector<Vector3> rim = BoundaryPoints(Verts(), Faces());
  for (int i = 0; i < meshes->Size(); ++i) {
    const auto* other = meshes->Obj<RndMesh>(i);
    if (!other) continue;
    const auto isShared = [&](const Vector3& point) {
      return std::ranges::count(other->Verts(), point, &Vert::pos) > 0;
    };
    Log("%s shares %d of its %d edge vertices with %s\n", Name(),
        std::ranges::count_if(rim, isShared), rim.size(), other->Name());
  }
}
