#include "mkdisc/shapes/Loft.h"

#include <algorithm>

namespace mkdisc {
namespace {

using Ring = Loft::Ring;

/// A ring of the finished skin, and which way the skin runs there.
struct Row {
  Ring ring;
  Ring slope;
  float grow = 0;
};

Ring Mix(const Ring& a, float ofA, const Ring& b, float ofB) {
  return {a.center * ofA + b.center * ofB, a.radii * ofA + b.radii * ofB};
}

/// The curve passes through every ring. At an end of no radius it closes roundly.
Ring SlopeAt(const std::vector<Ring>& rings, size_t i) {
  const Ring& before = rings[i > 0 ? i - 1 : i];
  const Ring& after = rings[std::min(i + 1, rings.size() - 1)];
  Ring slope = Mix(after, 1, before, -1);
  if (i > 0 && i + 1 < rings.size()) {
    // By the nearer neighbour, so that the curve never doubles back between unevenly spaced rings.
    const float nearer =
        std::min(before.center.z - rings[i].center.z, rings[i].center.z - after.center.z);
    return Mix(slope, std::min(0.5f, 1.5f * nearer / (before.center.z - after.center.z)), {}, 0);
  }
  if (rings[i].radii == Vector2{}) slope.center = {};
  return slope;
}

/// The cubic from a ring to the next, and its derivative.
Row Between(const std::vector<Ring>& rings, size_t i, float t) {
  const Ring from = SlopeAt(rings, i);
  const Ring to = SlopeAt(rings, i + 1);
  const float rest = 1 - t;
  const float ease = SmoothStep(t);
  return {Mix(Mix(rings[i], 1 - ease, rings[i + 1], ease), 1,
              Mix(from, t * rest * rest, to, -t * t * rest), 1),
          Mix(Mix(rings[i + 1], 1, rings[i], -1), 6 * t * rest,
              Mix(from, rest * (1 - 3 * t), to, t * (3 * t - 2)), 1)};
}

Row AtHeight(const Row& above, const Row& below, float z) {
  const float t = (above.ring.center.z - z) / (above.ring.center.z - below.ring.center.z);
  return {Mix(above.ring, 1 - t, below.ring, t), Mix(above.slope, 1 - t, below.slope, t)};
}

std::vector<Row> CutRows(const Loft& loft, int steps) {
  std::vector<Row> rows;
  const auto add = [&rows](const Row& row, float grow) {
    rows.push_back({row.ring, row.slope, grow});
  };
  Row above = Between(loft.rings, 0, 0);
  if (above.ring.center.z <= loft.top) add(above, loft.grow);
  for (size_t i = 0; i + 1 < loft.rings.size(); ++i) {
    for (int step = 1; step <= steps; ++step) {
      const Row row = Between(loft.rings, i, static_cast<float>(step) / steps);
      const float z = row.ring.center.z;
      if (above.ring.center.z > loft.top && z <= loft.top) {
        if (loft.grow > 0) add(AtHeight(above, row, loft.top), 0);
        add(AtHeight(above, row, loft.top), loft.grow);
      }
      if (z < loft.bottom) {
        add(AtHeight(above, row, loft.bottom), loft.grow);
        if (loft.grow > 0) add(AtHeight(above, row, loft.bottom), 0);
        return rows;
      }
      if (z < loft.top) add(row, loft.grow);
      above = row;
    }
  }
  return rows;
}

MeshVert VertOf(const Row& row, float angle) {
  const Vector2 out{-std::sin(angle), std::cos(angle)};
  const auto on = [&out](const Ring& ring) {
    return ring.center + Vector3{out.x * ring.radii.x, out.y * ring.radii.y, 0};
  };
  const bool closed = row.ring.radii == Vector2{};
  const Vector2 radii = closed ? Vector2{1, 1} : row.ring.radii;
  const Vector3 around{-out.y * radii.x, out.x * radii.y, 0};
  const Vector3 normal = Normalized(Cross(on(row.slope), around));
  return {.pos = on(row.ring) + normal * row.grow, .norm = normal};
}

}  // namespace

Shape MakeLoft(const Loft& loft, int steps, const Sweep& sweep) {
  if (loft.rings.size() < 2) return {};
  const std::vector<Row> rows = CutRows(loft, steps);
  if (rows.size() < 2) return {};

  const float top = loft.rings.front().center.z;
  const float height = top - loft.rings.back().center.z;
  return MakeSheet(sweep.segments, static_cast<int>(rows.size()) - 1, [&](int column, int row) {
    const float u = static_cast<float>(column) / sweep.segments;
    MeshVert vert = VertOf(rows[row], Interp(sweep.from, sweep.to, u));
    vert.tex = {u, (top - rows[row].ring.center.z) / height};
    return vert;
  });
}

}  // namespace mkdisc
