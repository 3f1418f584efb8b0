#include "engine/rnd/mesh/MeshGeometry.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

/// A patch's length is stored in a byte.
constexpr int kMaxPatchFaces = UINT8_MAX;

/// Counts faces into patches.
class PatchCounter {
 public:
  bool HasRoom(int numVerts) const {
    return !mPatches.empty() && mPatches.back() < kMaxPatchFaces &&
           PatchOkay(numVerts, mPatches.back() + 1);
  }
  void StartPatch() { mPatches.push_back(0); }
  void AddFace() { ++mPatches.back(); }
  const MeshPatches& Patches() const { return mPatches; }

 private:
  MeshPatches mPatches;
};

/// The vertices of the patch that is being filled.
class PatchVerts {
 public:
  explicit PatchVerts(std::span<const MeshVert> verts) : mVerts(verts), mHeld(verts.size()) {}

  int Size() const { return mSize; }
  int NumMissing(const MeshFace& face) const {
    return std::ranges::count_if(face, [&](uint16_t index) { return !mHeld[index]; });
  }
  /// The less, the better the face suits the patch.
  std::pair<int, float> Cost(const MeshFace& face) const {
    const Vector3 middle = (mVerts[face[0]].pos + mVerts[face[1]].pos + mVerts[face[2]].pos) / 3;
    return {NumMissing(face), DistanceSquared(middle, mCenter)};
  }

  void Add(const MeshFace& face) {
    for (const uint16_t index : face) {
      if (mHeld[index]) continue;
      mHeld[index] = true;
      mSum += mVerts[index].pos;
      mCenter = mSum / ++mSize;
    }
  }
  void Clear() {
    mHeld.assign(mHeld.size(), false);
    mSize = 0;
    mSum = {};
  }

 private:
  std::span<const MeshVert> mVerts;
  std::vector<bool> mHeld;
  int mSize = 0;
  Vector3 mSum;
  Vector3 mCenter;
};

}  // namespace

bool FacesFit(std::span<const MeshFace> faces, size_t numVerts) {
  return std::ranges::all_of(
      faces, [&](const MeshFace& face) { return std::ranges::max(face) < numVerts; });
}

bool PatchOkay(int numVerts, int numFaces) { return 4.31 * numVerts + 0.25 * numFaces < 329; }

MeshPatches PatchInOrder(std::span<const MeshFace> faces) {
  PatchCounter counter;
  uint16_t low = UINT16_MAX;
  uint16_t high = 0;
  for (const MeshFace& face : faces) {
    const auto [faceLow, faceHigh] = std::ranges::minmax(face);
    low = std::min(low, faceLow);
    high = std::max(high, faceHigh);
    if (!counter.HasRoom(high - low + 1)) {
      counter.StartPatch();
      low = faceLow;
      high = faceHigh;
    }
    counter.AddFace();
  }
  return counter.Patches();
}

MeshPatches PatchByNeighbors(std::vector<MeshFace>& faces, std::span<const MeshVert> verts) {
  if (PatchOkay(verts.size(), faces.size()) || !FacesFit(faces, verts.size())) {
    return PatchInOrder(faces);
  }
  PatchCounter counter;
  PatchVerts patch(verts);
  const auto cost = [&](const MeshFace& face) { return patch.Cost(face); };
  for (auto next = faces.begin(); next != faces.end(); ++next) {
    const auto best = std::ranges::min_element(next, faces.end(), {}, cost);
    std::rotate(next, best, best + 1);
    if (!counter.HasRoom(patch.Size() + patch.NumMissing(*next))) {
      counter.StartPatch();
      patch.Clear();
    }
    patch.Add(*next);
    counter.AddFace();
  }
  return counter.Patches();
}

Box BoundingBox(std::span<const MeshVert> verts, const Transform& xfm) {
  Box box;
  for (const MeshVert& vert : verts) box.GrowToContain(vert.pos * xfm, &vert == verts.data());
  return box;
}

Sphere BoundingSphere(std::span<const MeshVert> verts, const Transform& xfm) {
  constexpr float kLeastSquare = 1e-10f;
  const Vector3 center = BoundingBox(verts, xfm).Center();
  float square = 0;
  for (const MeshVert& vert : verts) {
    square = std::max(square, DistanceSquared(vert.pos * xfm, center));
  }
  return {center, square < kLeastSquare ? 0 : std::sqrt(square)};
}

std::vector<Vector3> BoundaryPoints(std::span<const MeshVert> verts,
                                    std::span<const MeshFace> faces) {
  if (!FacesFit(faces, verts.size())) return {};
  const auto weld = [&](int index) -> int {
    return std::ranges::find(verts, verts[index].pos, &MeshVert::pos) - verts.begin();
  };
  std::map<int, std::set<int>> neighbors;
  for (const MeshFace& face : faces) {
    const std::set<int> corners{weld(face[0]), weld(face[1]), weld(face[2])};
    for (const int corner : corners) {
      neighbors[corner].insert(corners.begin(), corners.end());
      neighbors[corner].erase(corner);
    }
  }

  // An inner edge has a face, and so a common neighbour of its ends, on either side.
  std::vector<Vector3> points;
  for (const auto& [index, around] : neighbors) {
    const std::set<int>& mine = around;
    const auto isRimEdge = [&](int other) {
      return std::ranges::count_if(neighbors[other], [&](int i) { return mine.contains(i); }) < 2;
    };
    if (std::ranges::any_of(mine, isRimEdge)) points.push_back(verts[index].pos);
  }
  return points;
}
