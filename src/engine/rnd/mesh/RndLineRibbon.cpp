// How a line's points become a ribbon, as one camera sees them. In the camera's space y is depth.

#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/mesh/RndMesh.h"

namespace {

using Point = RndLine::Point;

/// The line is cut this far beyond the near plane, so that its end is not clipped again.
constexpr float kNearMargin = 0.01f;
/// Segments that are more nearly in line than this need no mitre.
constexpr float kStraightCos = 0.99985f;
constexpr float kLeastSquare = 1e-10f;

Vector2 LeftOf(const Vector2& v) { return {-v.y, v.x}; }

Vector3 AcrossView(const Vector2& v) { return {v.x, 0, v.y}; }

/// Where the segment from a to b reaches a depth.
Vector3 Crossing(const Point& a, const Point& b, float depth) {
  return Interp(a.viewPos, b.viewPos, (depth - a.viewPos.y) / (b.viewPos.y - a.viewPos.y));
}

/// Points that are out of sight lie on the end of the run, where they make no ribbon.
void Gather(std::span<Point> points, const Point& end) {
  for (Point& point : points) {
    point.viewPos = end.viewPos;
    point.offset = end.offset;
  }
}

}  // namespace

void RndLine::UpdateLine(const Transform& toView, float nearPlane) {
  if (NumPoints() < 2) return;
  const float near = nearPlane + kNearMargin;
  int firstBehind = -1;
  int lastBehind = -1;
  for (int i = 0; i < NumPoints(); ++i) {
    mPoints[i].viewPos = mPoints[i].pos * toView;
    if (mPoints[i].viewPos.y < near) lastBehind = i;
    if (firstBehind < 0) firstBehind = lastBehind;
  }
  if (firstBehind == 0 && lastBehind == NumPoints() - 1) return;

  if (mLinePairs) {
    for (int first = 0; first < NumDrawnPoints(); first += 2) UpdateLinePair(first, near);
  } else {
    UpdateRun(firstBehind, lastBehind, near);
  }
  mMesh->Sync(RndMesh::kSyncPositions);
}

/// Where some points are behind the camera, only the longer of the runs at the two ends is drawn.
void RndLine::UpdateRun(int firstBehind, int lastBehind, float near) {
  const std::span points(mPoints);
  int first = 0;
  int last = NumPoints() - 1;
  if (firstBehind > last - lastBehind) {
    last = firstBehind;
    points[last].viewPos = Crossing(points[last - 1], points[last], near);
  } else if (lastBehind >= 0) {
    first = lastBehind;
    points[first].viewPos = Crossing(points[first], points[first + 1], near);
  }

  const std::span run = points.subspan(first, last - first + 1);
  SetOffsets(run);
  const bool flipped = JoinSegments(run);
  Gather(points.first(first), run.front());
  Gather(points.subspan(last + 1), run.back());
  for (int i = 0; i < NumPoints(); ++i) PlaceVerts(i, flipped);
}

void RndLine::UpdateLinePair(int first, float near) {
  const std::span pair = std::span(mPoints).subspan(first, 2);
  const bool startBehind = pair[0].viewPos.y < near;
  const bool endBehind = pair[1].viewPos.y < near;
  if (startBehind && endBehind) {
    pair[0].offset = {};
    Gather(pair.last(1), pair[0]);
  } else {
    if (startBehind || endBehind) pair[endBehind].viewPos = Crossing(pair[0], pair[1], near);
    SetOffsets(pair);
  }
  PlaceVerts(first, false);
  PlaceVerts(first + 1, false);
}

void RndLine::SetOffsets(std::span<Point> run) const {
  for (Point& point : run) {
    point.projected = Vector2{point.viewPos.x, point.viewPos.z} / point.viewPos.y;
  }
  for (size_t i = 0; i < run.size(); ++i) {
    const size_t segment = std::min(i, run.size() - 2);
    const Vector2 step = run[segment + 1].projected - run[segment].projected;
    run[i].direction = LengthSquared(step) < kLeastSquare ? Vector2{} : Normalized(step);
    run[i].offset = LeftOf(run[i].direction) * mWidth;
  }
}

bool RndLine::JoinSegments(std::span<Point> run) const {
  const auto edgeAfter = [](const Point& point) {
    return Vtn::Ray{point.projected + point.offset, point.direction};
  };
  bool flipped = false;
  Vtn::Ray edge = edgeAfter(run.front());
  for (Point& point : run.subspan(1, run.size() - 2)) {
    const Vtn::Ray before = edge;
    const float turnCos = Dot(point.direction, before.dir);
    if (turnCos < mFoldCos) flipped = !flipped;
    if (flipped) point.offset = -point.offset;
    edge = edgeAfter(point);
    if (turnCos >= kStraightCos) continue;
    Vector2 mitre;
    Intersect(edge, before, mitre);
    point.offset = mitre - point.projected;
  }
  if (flipped) run.back().offset = -run.back().offset;
  return flipped;
}

void RndLine::PlaceVerts(int index, bool flipped) {
  const Point& point = mPoints[index];
  const auto [kind, verts] = MapVerts(index);
  const Vector3 side = AcrossView(point.offset);
  for (size_t k = 0; k < verts.size(); ++k) verts[k].pos = point.viewPos + (k % 2 ? side : -side);
  if (kind == VertsMap::kBody) return;

  const Vector3 back = AcrossView(LeftOf(point.offset));
  const bool isStart = kind == VertsMap::kStartCap;
  for (MeshVert& vert : isStart ? verts.first(2) : verts.last(2)) {
    vert.pos += isStart || flipped ? back : -back;
  }
}
