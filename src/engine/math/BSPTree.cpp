#include "engine/math/BSPTree.h"

#include <algorithm>
#include <optional>

BSPParams gBSPParams;

namespace {

using Outline = std::vector<Vector3>;

enum Side { kOn = 0, kFront = 1, kBack = 2, kBoth = kFront | kBack };

Side Classify(const Vector3& point, const Plane& plane) {
  const float distance = plane.Dot(point);
  if (distance > gBSPParams.posTolerance) return kFront;
  return distance < -gBSPParams.posTolerance ? kBack : kOn;
}

Side Classify(const Outline& outline, const Plane& plane) {
  int sides = kOn;
  for (const Vector3& point : outline) sides |= Classify(point, plane);
  return static_cast<Side>(sides);
}

/// kOn only for a face that the plane stands for. One that lies in the plane but faces another
/// way bounds a solid in front of it.
Side Classify(const BSPFace& face, const Plane& plane) {
  if (face.plane == plane) return kOn;
  const Side side = Classify(face.outline, plane);
  const bool facesAway = Dot(face.plane.Normal(), plane.Normal()) < gBSPParams.dirTolerance;
  return side == kOn && facesAway ? kFront : side;
}

/// The part of a convex outline that is not behind the plane.
Outline FrontPart(const Outline& outline, const Plane& plane) {
  Outline part;
  for (size_t i = 0; i < outline.size(); ++i) {
    const Vector3& from = outline[i];
    const Vector3& to = outline[(i + 1) % outline.size()];
    const Side side = Classify(from, plane);
    if (side != kBack) part.push_back(from);
    if ((side | Classify(to, plane)) == kBoth) {
      part.push_back(Interp(from, to, plane.Dot(from) / (plane.Dot(from) - plane.Dot(to))));
    }
  }
  return part;
}

/// Lower is better: a plane should cut few faces, and leave about as many on either side.
int DividingCost(const std::vector<BSPFace>& faces, const Plane& plane) {
  constexpr int kCutCost = 4;
  std::array<int, kBoth + 1> counts{};
  for (const BSPFace& face : faces) ++counts[Classify(face, plane)];
  return kCutCost * counts[kBoth] + std::abs(counts[kFront] - counts[kBack]);
}

Plane ChooseDivider(const std::vector<BSPFace>& faces) {
  const size_t candidates = std::min<size_t>(std::max(gBSPParams.maxCandidates, 1), faces.size());
  Plane best;
  std::optional<int> bestCost;
  for (size_t i = 0; i < candidates; ++i) {
    const Plane& plane = faces[i * faces.size() / candidates].plane;
    const int cost = DividingCost(faces, plane);
    if (!bestCost || cost < *bestCost) {
      best = plane;
      bestCost = cost;
    }
  }
  return best;
}

struct Halves {
  std::vector<BSPFace> front;
  std::vector<BSPFace> back;
};

Halves Divide(std::vector<BSPFace> faces, const Plane& plane) {
  Halves halves;
  for (BSPFace& face : faces) {
    switch (Classify(face, plane)) {
      case kOn:
        break;
      case kFront:
        halves.front.push_back(std::move(face));
        break;
      case kBack:
        halves.back.push_back(std::move(face));
        break;
      case kBoth:
        halves.front.push_back({face.plane, FrontPart(face.outline, plane)});
        halves.back.push_back({face.plane, FrontPart(face.outline, plane.Flipped())});
        break;
    }
  }
  return halves;
}

bool TouchesSolid(const Outline& outline, const BSPNode& node) {
  const Side side = Classify(outline, node.plane);
  if (side != kBack && node.front && TouchesSolid(FrontPart(outline, node.plane), *node.front)) {
    return true;
  }
  if (side == kFront) return false;
  return !node.back || TouchesSolid(FrontPart(outline, node.plane.Flipped()), *node.back);
}

/// The wall of a box that is perpendicular to an axis, at a position along it.
Outline Wall(const Box& box, int axis, float position) {
  const int u = (axis + 1) % 3;
  const int v = (axis + 2) % 3;
  Outline wall(4, box.min);
  for (Vector3& corner : wall) corner[axis] = position;
  wall[1][u] = wall[2][u] = box.max[u];
  wall[2][v] = wall[3][v] = box.max[v];
  return wall;
}

/// A point along a segment, and the plane that was crossed to reach it.
struct Entry {
  float t;
  Plane plane;
};

/// The first solid met between `from` and the fraction `to`.
std::optional<Entry> FirstEntry(const Segment& segment, const BSPNode& node, const Entry& from,
                                float to) {
  const auto search = [&](bool inFront, const Entry& start, float end) -> std::optional<Entry> {
    const BSPNode* child = (inFront ? node.front : node.back).get();
    if (child) return FirstEntry(segment, *child, start, end);
    return inFront ? std::nullopt : std::optional(start);
  };
  const float fromDistance = node.plane.Dot(segment.At(from.t));
  const float toDistance = node.plane.Dot(segment.At(to));
  const bool startsInFront = fromDistance > 0;
  if (startsInFront == (toDistance > 0)) return search(startsInFront, from, to);

  const float crossing = Interp(from.t, to, fromDistance / (fromDistance - toDistance));
  if (const auto entry = search(startsInFront, from, crossing)) return entry;
  return search(!startsInFront, {crossing, startsInFront ? node.plane : node.plane.Flipped()}, to);
}

}  // namespace

void BSPFace::Set(const Vector3& a, const Vector3& b, const Vector3& c) {
  plane = Plane::Through(a, Normalized(Cross(b - a, c - a)));
  outline = {a, b, c};
}

bool MakeBSPTree(std::unique_ptr<BSPNode>& tree, std::vector<BSPFace> faces, int depth) {
  tree.reset();
  std::erase_if(faces,
                [](const BSPFace& face) { return !(LengthSquared(face.plane.Normal()) > 0); });
  if (faces.empty()) return true;
  if (depth >= std::min(gBSPParams.maxDepth, kBSPDepthLimit)) return false;

  auto node = std::make_unique<BSPNode>();
  node->plane = ChooseDivider(faces);
  Halves halves = Divide(std::move(faces), node->plane);
  if (!MakeBSPTree(node->front, std::move(halves.front), depth + 1)) return false;
  if (!MakeBSPTree(node->back, std::move(halves.back), depth + 1)) return false;
  tree = std::move(node);
  return true;
}

bool CheckBSPTree(const BSPNode* tree, const Box& box) {
  if (!tree) return true;
  // The margin follows the diagonal, so that a thin mesh has room on every side.
  const float margin =
      Length(box.Size()) * (gBSPParams.checkScale - 1) / 2 + 2 * gBSPParams.posTolerance;
  const Vector3 margins{margin, margin, margin};
  const Box limit{box.min - margins, box.max + margins};
  for (int axis = 0; axis < 3; ++axis) {
    if (TouchesSolid(Wall(limit, axis, limit.min[axis]), *tree)) return false;
    if (TouchesSolid(Wall(limit, axis, limit.max[axis]), *tree)) return false;
  }
  return true;
}

void NumNodes(const BSPNode* tree, int& count, int& depth) {
  count = depth = 0;
  if (!tree) return;
  int backCount = 0;
  int backDepth = 0;
  NumNodes(tree->front.get(), count, depth);
  NumNodes(tree->back.get(), backCount, backDepth);
  count += backCount + 1;
  depth = std::max(depth, backDepth) + 1;
}

bool Intersect(const Vector3& point, const BSPNode* tree) {
  bool behind = false;
  while (tree) {
    behind = !(tree->plane.Dot(point) > 0);
    tree = (behind ? tree->back : tree->front).get();
  }
  return behind;
}

bool Intersect(const Segment& segment, const BSPNode* tree, float& t, Plane& plane) {
  if (!tree) return false;
  const std::optional<Entry> entry = FirstEntry(segment, *tree, {0, tree->plane}, 1);
  if (!entry) return false;
  t = entry->t;
  plane = entry->plane;
  return true;
}
