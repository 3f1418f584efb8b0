#include "game/vocals/lane/NoteTube.h"

#include <cmath>

#include "engine/math/Geometry.h"

namespace {

constexpr int kFixupRounds = 10;
/// In a round, how far corners move to the straight line, and ends outwards by the width.
constexpr float kFixupShare = 0.1f;

Vector2 Flat(const Vector3& point) { return {point.x, point.z}; }

Vector2 Heading(float angle) { return {std::cos(angle), std::sin(angle)}; }

float SegmentAngle(const Vector3& from, const Vector3& to) {
  return std::atan2(to.z - from.z, to.x - from.x);
}

/// `offset` is positive for the upper edge.
bool EdgeFolds(std::span<const Vector3> points, float offset) {
  float angle = SegmentAngle(points[0], points[1]);
  Vector2 edge = Flat(points[0]) + Heading(angle + kHalfPi) * offset;
  for (size_t i = 1; i < points.size(); ++i) {
    const float before = angle;
    if (i + 1 < points.size()) angle = SegmentAngle(points[i], points[i + 1]);
    const Vtn::Ray mitre{Flat(points[i]), Heading((kPi + before + angle) / 2)};
    Vector2 corner;
    Intersect(mitre, {edge, Heading(before)}, corner);
    if (corner.x < edge.x) return true;
    edge = corner;
  }
  return false;
}

}  // namespace

bool CheckOverlap(std::span<const Vector3> points, float width) {
  return points.size() >= 2 && (EdgeFolds(points, width) || EdgeFolds(points, -width));
}

void FixupNoteTube(std::span<Vector3> points, float width) {
  if (points.size() <= 2) return;
  Vector3& first = points.front();
  Vector3& last = points.back();
  for (int round = 0; round < kFixupRounds && CheckOverlap(points, width); ++round) {
    const float length = last.x - first.x;
    for (Vector3& corner : points.subspan(1, points.size() - 2)) {
      const float along = length != 0 ? (corner.x - first.x) / length : 0;
      corner = Interp(corner, Interp(first, last, along), kFixupShare);
    }
    first.x -= width * kFixupShare;
    last.x += width * kFixupShare;
  }
}
