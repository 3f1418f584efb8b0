#include "mkdisc/shapes/Outline.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace mkdisc {
namespace {

/// An outline that turns by more than 40 degrees has an edge there.
constexpr float kCreaseCos = 0.766f;
constexpr float kRadiansPerArcStep = kPi / 16;
constexpr float kTiny = 1e-5f;

bool Coincide(const Vector2& a, const Vector2& b) { return Length(b - a) < kTiny; }

bool IsClosed(const Outline& outline) { return Coincide(outline.front(), outline.back()); }

Outline WithoutRepeats(Outline outline) {
  outline.erase(std::unique(outline.begin(), outline.end(), Coincide), outline.end());
  return outline;
}

void AppendArc(const Vector2& before, const Vector2& corner, const Vector2& after, float radius,
               Outline& out) {
  const Vector2 in = Normalized(corner - before);
  const Vector2 on = Normalized(after - corner);
  const float turn = std::acos(std::clamp(Dot(in, on), -1.0f, 1.0f));
  const float reach = std::min({radius * std::abs(std::tan(turn / 2)), Length(corner - before) / 2,
                                Length(after - corner) / 2});
  // A quadratic curve with this weight on its corner is an arc of a circle.
  const float weight = std::cos(turn / 2);
  const int steps = std::max(1, TruncateToInt(std::round(turn / kRadiansPerArcStep)));
  for (int i = 0; i <= steps; ++i) {
    const float t = static_cast<float>(i) / steps;
    const float start = (1 - t) * (1 - t);
    const float end = t * t;
    out.push_back(corner +
                  (end * on - start * in) * reach / (start + 2 * t * (1 - t) * weight + end));
  }
}

/// Whether a corner of a clockwise polygon can be cut off.
bool IsEar(const Outline& outline, const std::vector<uint16_t>& polygon, const MeshFace& corner) {
  const Vector2 a = outline[corner[0]];
  const Vector2 b = outline[corner[1]];
  const Vector2 c = outline[corner[2]];
  if (Cross(b - a, c - b) > 0) return false;
  return std::ranges::none_of(polygon, [&](uint16_t index) {
    const Vector2 p = outline[index];
    if (p == a || p == b || p == c) return false;
    return Cross(b - a, p - a) <= 0 && Cross(c - b, p - b) <= 0 && Cross(a - c, p - c) <= 0;
  });
}

}  // namespace

Outline Clockwise(Outline corners) {
  corners.push_back(corners.front());
  float area = 0;
  for (size_t i = 1; i < corners.size(); ++i) area += Cross(corners[i - 1], corners[i]);
  if (area > 0) std::ranges::reverse(corners);
  return WithoutRepeats(corners);
}

Outline RoundCorners(const Outline& outline, float radius) {
  if (radius <= 0 || outline.size() < 3) return outline;
  const bool closed = IsClosed(outline);
  Outline rounded;
  if (closed) AppendArc(outline[outline.size() - 2], outline[0], outline[1], radius, rounded);
  if (!closed) rounded.push_back(outline.front());
  for (size_t i = 1; i + 1 < outline.size(); ++i) {
    AppendArc(outline[i - 1], outline[i], outline[i + 1], radius, rounded);
  }
  rounded.push_back(closed ? rounded.front() : outline.back());
  return WithoutRepeats(rounded);
}

std::vector<OutlinePoint> Shade(const Outline& points) {
  const Outline outline = WithoutRepeats(points);
  const int numEdges = std::ssize(outline) - 1;
  if (numEdges < 1) return {};
  // Weighted by length, so that a long edge stays flat beside a rounded corner.
  const auto edgeNormal = [&](int edge) {
    edge = IsClosed(outline) ? Mod(edge, numEdges) : std::clamp(edge, 0, numEdges - 1);
    const Vector2 step = outline[edge + 1] - outline[edge];
    return Vector2{-step.y, step.x};
  };

  std::vector<OutlinePoint> shaded;
  float length = 0;
  for (int i = 0; i <= numEdges; ++i) {
    const Vector2 before = edgeNormal(i - 1);
    const Vector2 after = edgeNormal(i);
    if (i > 0) length += Length(before);
    if (Dot(Normalized(before), Normalized(after)) > kCreaseCos) {
      shaded.push_back({outline[i], Normalized(before + after), length});
      continue;
    }
    if (i > 0) shaded.push_back({outline[i], Normalized(before), length});
    if (i < numEdges) shaded.push_back({outline[i], Normalized(after), length});
  }
  for (OutlinePoint& point : shaded) point.along /= length;
  return shaded;
}

std::vector<MeshFace> Triangulate(const Outline& outline) {
  std::vector<uint16_t> polygon(outline.size() - 1);
  std::iota(polygon.begin(), polygon.end(), 0);
  std::vector<MeshFace> faces;
  for (size_t at = 0; polygon.size() >= 3;) {
    if (at == polygon.size()) return {};
    const size_t count = polygon.size();
    const MeshFace corner{polygon[(at + count - 1) % count], polygon[at],
                          polygon[(at + 1) % count]};
    if (count > 3 && !IsEar(outline, polygon, corner)) {
      ++at;
      continue;
    }
    faces.push_back({corner[2], corner[1], corner[0]});
    polygon.erase(polygon.begin() + at);
    at = 0;
  }
  return faces;
}

}  // namespace mkdisc
