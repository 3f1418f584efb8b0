#include "engine/world/venue/CrowdPlacement.h"

#include <algorithm>
#include <numeric>

#include "engine/math/Rand.h"

namespace {

constexpr int64_t kAttemptsPerPoint = 5;
constexpr int kMaxSwapsPerMember = 50;
/// Keeps the energy of two members at one place finite.
constexpr float kMinDistanceSquared = 1e-6f;

Vector3 RandomPointOn(std::span<const MeshVert> verts, std::span<const MeshFace> faces) {
  const MeshFace& face = RandomElement(faces);
  float along = RandomFloat();
  float across = RandomFloat();
  if (along + across > 1) {
    along = 1 - along;
    across = 1 - across;
  }
  const Vector3& corner = verts[face[0]].pos;
  return corner + along * (verts[face[1]].pos - corner) + across * (verts[face[2]].pos - corner);
}

/// Members of one type repel each other: each pair has the energy 1 / distance squared. This keeps
/// what each place would get from each type, so that trying a swap takes constant time and only one
/// that is kept visits all members.
class TypeEnergy {
 public:
  TypeEnergy(std::span<const Vector3> points, std::span<int> types, int numTypes)
      : mPoints(points), mTypes(types), mFields(numTypes, std::vector<double>(points.size())) {
    for (size_t i = 0; i < points.size(); ++i) {
      std::vector<double>& field = mFields[types[i]];
      for (size_t at = 0; at < points.size(); ++at) field[at] += PairEnergy(i, at);
    }
  }

  void SwapUnlessWorse(size_t i, size_t j) {
    if (mTypes[i] == mTypes[j]) return;
    std::vector<double>& iField = mFields[mTypes[i]];
    std::vector<double>& jField = mFields[mTypes[j]];
    const double before = iField[i] + jField[j];
    const double after = jField[i] + iField[j] - 2 * PairEnergy(i, j);
    if (after > before) return;

    std::swap(mTypes[i], mTypes[j]);
    for (size_t at = 0; at < mPoints.size(); ++at) {
      const double moved = PairEnergy(j, at) - PairEnergy(i, at);
      iField[at] += moved;
      jField[at] -= moved;
    }
  }

 private:
  double PairEnergy(size_t i, size_t j) const {
    return i == j ? 0 : 1 / std::max(DistanceSquared(mPoints[i], mPoints[j]), kMinDistanceSquared);
  }

  std::span<const Vector3> mPoints;
  std::span<int> mTypes;
  std::vector<std::vector<double>> mFields;  ///< By type, and then by place.
};

}  // namespace

std::vector<Vector3> ScatterPoints(std::span<const MeshVert> verts, std::span<const MeshFace> faces,
                                   const Transform& xfm, int count, float spacing) {
  std::vector<Vector3> points;
  if (faces.empty() || !FacesFit(faces, verts.size())) return points;
  for (int64_t left = kAttemptsPerPoint * count; left > 0 && std::ssize(points) < count; --left) {
    const Vector3 point = RandomPointOn(verts, faces) * xfm;
    const auto isNear = [&](const Vector3& other) {
      return DistanceSquared(point, other) < spacing * spacing;
    };
    if (std::ranges::none_of(points, isNear)) points.push_back(point);
  }
  return points;
}

std::vector<int> ShareOutTypes(std::span<const float> densities, int numMembers) {
  const float total = std::accumulate(densities.begin(), densities.end(), 0.0f);
  std::vector<int> types(numMembers);
  float soFar = 0;
  int member = 0;
  for (int type = 0; type < std::ssize(densities); ++type) {
    soFar += densities[type];
    const int end = TruncateToInt(soFar / total * static_cast<float>(numMembers) + 0.5f);
    while (member < std::min(end, numMembers)) types[member++] = type;
  }
  return types;
}

void SpreadTypes(std::span<const Vector3> points, std::span<int> types, int numTypes) {
  const int count = static_cast<int>(points.size());
  TypeEnergy energy(points, types, numTypes);
  for (int64_t left = int64_t{std::min(count / 2, kMaxSwapsPerMember)} * count; left > 0; --left) {
    const int i = RandomInt(0, count);
    const int j = RandomInt(0, count);
    energy.SwapUnlessWorse(i, j);
  }
}
