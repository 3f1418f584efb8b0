#include "mkdisc/shapes/Shape.h"

#include <algorithm>
#include <cmath>

namespace mkdisc {
namespace {

constexpr int kX = 0;
constexpr int kZ = 2;

Vector3 Upright(const Vector2& v, float y = 0) { return {v.x, y, v.y}; }

/// A unit vector, clockwise from straight up.
Vector2 Bearing(float radians) { return {std::sin(radians), std::cos(radians)}; }

float Fraction(int step, int steps) { return static_cast<float>(step) / steps; }

/// Twice the face's area, along its normal.
Vector3 AreaNormal(const Shape& shape, const MeshFace& face) {
  const auto& [a, b, c] = face;
  return Triangle::FromCorners(shape.verts[a].pos, shape.verts[b].pos, shape.verts[c].pos).normal;
}

/// Where the lines of a box's side lie along one of its axes: close together toward the edges.
std::vector<float> BoxLines(float size, float radius, int segments) {
  std::vector<float> lines;
  const int steps = radius > 0 ? segments : 0;
  for (int i = 0; i <= steps; ++i) {
    const float line = size / 2 - radius + radius * std::tan(kPi / 4 * Fraction(i, segments));
    lines.insert(lines.begin(), -line);
    lines.push_back(line);
  }
  return lines;
}

Shape MakeBoxSide(const Vector3& size, float radius, int segments, const Vector3& out,
                  const Vector3& down) {
  const Vector3 right = Cross(out, down);
  const auto extent = [&](const Vector3& axis) { return std::abs(Dot(size, axis)); };
  const std::vector<float> columns = BoxLines(extent(right), radius, segments);
  const std::vector<float> rows = BoxLines(extent(down), radius, segments);
  const Vector3 coreCorner = size / 2 - Vector3{radius, radius, radius};

  return MakeSheet(columns.size() - 1, rows.size() - 1, [&](int column, int row) {
    const Vector3 onBox = out * extent(out) / 2 + right * columns[column] + down * rows[row];
    Vector3 onCore = onBox;
    Box{-coreCorner, coreCorner}.Clamp(onCore);
    const Vector3 normal = radius > 0 ? Normalized(onBox - onCore) : out;
    return MeshVert{
        .pos = onCore + normal * radius,
        .norm = normal,
        .tex = {0.5f + columns[column] / extent(right), 0.5f + rows[row] / extent(down)}};
  });
}

/// Part of a circle about (x, 0), clockwise from its top.
Outline Arc(float x, float radius, float radians, int steps) {
  Outline arc;
  for (int i = 0; i <= steps; ++i) {
    arc.push_back(Vector2{x, 0} + Bearing(radians * Fraction(i, steps)) * radius);
  }
  return arc;
}

}  // namespace

Shape MakeSheet(int columns, int rows, const std::function<MeshVert(int, int)>& vertAt) {
  Shape shape;
  for (int row = 0; row <= rows; ++row) {
    for (int column = 0; column <= columns; ++column) shape.verts.push_back(vertAt(column, row));
  }
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const auto at = [&](int right, int down) {
        return static_cast<uint16_t>((row + down) * (columns + 1) + column + right);
      };
      shape.faces.push_back({at(0, 0), at(0, 1), at(1, 0)});
      shape.faces.push_back({at(1, 0), at(0, 1), at(1, 1)});
    }
  }
  std::erase_if(shape.faces,
                [&](const MeshFace& face) { return AreaNormal(shape, face) == Vector3{}; });
  return shape;
}

void Shape::Append(const Shape& other) {
  for (MeshFace face : other.faces) {
    for (uint16_t& index : face) index += verts.size();
    faces.push_back(face);
  }
  verts.insert(verts.end(), other.verts.begin(), other.verts.end());
}

void Shape::Place(const Transform& xfm) {
  const bool mirrors = Determinant(xfm.m) < 0;
  const Vtn::Matrix3 forNormals = Transposed(Inverse(xfm.m));
  for (MeshVert& vert : verts) {
    vert.pos = vert.pos * xfm;
    vert.norm = Normalized(vert.norm * forNormals);
  }
  for (MeshFace& face : faces) {
    if (mirrors) std::swap(face[1], face[2]);
  }
}

void Shape::TurnInsideOut() {
  for (MeshVert& vert : verts) vert.norm = -vert.norm;
  for (MeshFace& face : faces) std::swap(face[1], face[2]);
}

void Shape::ComputeNormals() {
  for (MeshVert& vert : verts) vert.norm = {};
  for (const MeshFace& face : faces) {
    for (const uint16_t index : face) verts[index].norm += AreaNormal(*this, face);
  }
  for (MeshVert& vert : verts) vert.norm = Normalized(vert.norm);
}

void Shape::Facet() {
  Shape facets;
  for (const auto& [a, b, c] : faces) facets.Append({{verts[a], verts[b], verts[c]}, {{0, 1, 2}}});
  *this = std::move(facets);
  ComputeNormals();
}

float FractionAlong(const Box& box, int axis, const Vector3& point) {
  const float size = box.Size()[axis];
  return size == 0 ? 0 : (point[axis] - box.min[axis]) / size;
}

void ProjectUv(Shape& shape, int rightAxis, int upAxis) {
  const Box box = BoundingBox(shape.verts);
  for (MeshVert& vert : shape.verts) {
    vert.tex = {FractionAlong(box, rightAxis, vert.pos), 1 - FractionAlong(box, upAxis, vert.pos)};
  }
}

Shape MakeQuad(const Vector2& size, int columns, int rows) {
  return MakeSheet(columns, rows, [&](int column, int row) {
    const Vector2 uv{Fraction(column, columns), Fraction(row, rows)};
    return MeshVert{
        .pos = {(uv.x - 0.5f) * size.x, 0, (0.5f - uv.y) * size.y}, .norm = -kAxisY, .tex = uv};
  });
}

Shape MakeRing(float outerRadius, float innerRadius, const Sweep& sweep) {
  return MakeSheet(sweep.segments, 1, [&](int column, int row) {
    const Vector2 uv{Fraction(column, sweep.segments), Fraction(row, 1)};
    const Vector2 out = Bearing(Interp(sweep.from, sweep.to, uv.x));
    return MeshVert{
        .pos = Upright(out * (row ? innerRadius : outerRadius)), .norm = -kAxisY, .tex = uv};
  });
}

Shape MakeDisc(float radius, const Sweep& sweep) {
  Shape disc = MakeRing(radius, 0, sweep);
  for (MeshVert& vert : disc.verts) {
    vert.tex = Vector2{0.5f, 0.5f} + Vector2{vert.pos.x, -vert.pos.z} / (2 * radius);
  }
  return disc;
}

Shape MakePolygon(const Outline& outline) {
  Shape shape{.faces = Triangulate(outline)};
  for (const Vector2& point : outline) shape.verts.push_back({Upright(point), -kAxisY});
  shape.verts.pop_back();
  ProjectUv(shape, kX, kZ);
  return shape;
}

Shape MakeExtrusion(const Outline& outline, float depth) {
  Shape shape = MakePolygon(outline);
  if (shape.faces.empty()) return shape;
  Shape back = shape;
  back.TurnInsideOut();
  shape.Place({.v = {0, -depth / 2, 0}});
  back.Place({.v = {0, depth / 2, 0}});
  shape.Append(back);

  const std::vector<OutlinePoint> rim = Shade(outline);
  shape.Append(MakeSheet(rim.size() - 1, 1, [&](int column, int row) {
    return MeshVert{.pos = Upright(rim[column].pos, (0.5f - row) * depth),
                    .norm = Upright(rim[column].normal),
                    .tex = {rim[column].along, Fraction(row, 1)}};
  }));
  return shape;
}

Shape MakeBox(const Vector3& size, float radius, int segments) {
  radius = std::min({radius, size.x / 2, size.y / 2, size.z / 2});
  Shape box;
  for (const Vector3& out : {-kAxisY, kAxisX, kAxisY, -kAxisX}) {
    box.Append(MakeBoxSide(size, radius, segments, out, -kAxisZ));
  }
  box.Append(MakeBoxSide(size, radius, segments, kAxisZ, -kAxisY));
  box.Append(MakeBoxSide(size, radius, segments, -kAxisZ, kAxisY));
  return box;
}

Shape MakeLathe(const Outline& profile, const Sweep& sweep) {
  const std::vector<OutlinePoint> points = Shade(profile);
  return MakeSheet(sweep.segments, std::ssize(points) - 1, [&](int column, int row) {
    const float u = Fraction(column, sweep.segments);
    const Vector2 out = Bearing(Interp(sweep.from, sweep.to, u));
    const auto turned = [&](const Vector2& v) { return Vector3{-out.x * v.x, out.y * v.x, v.y}; };
    const OutlinePoint& point = points[row];
    return MeshVert{
        .pos = turned(point.pos), .norm = turned(point.normal), .tex = {u, point.along}};
  });
}

Shape MakeSphere(float radius, int rows, const Sweep& sweep) {
  Outline profile = Arc(0, radius, kPi, rows);
  profile.back().x = 0;
  Shape sphere = MakeLathe(profile, sweep);
  for (MeshVert& vert : sphere.verts) vert.norm = Normalized(vert.pos);
  return sphere;
}

Shape MakeTorus(float radius, float tubeRadius, int rows, const Sweep& sweep) {
  Outline profile = Arc(radius, tubeRadius, kTwoPi, rows);
  profile.back() = profile.front();
  return MakeLathe(profile, sweep);
}

}  // namespace mkdisc
