#include "engine/world/lighting/BeamShape.h"

#include <algorithm>

#include "engine/world/lighting/SpotlightDrawer.h"

namespace {

using BeamDef = Spotlight::BeamDef;

/// Keeps the vertex indices of any NG shape within 16 bits.
constexpr int kMaxDivisions = 254;

void AddVert(BeamShape& shape, const Vector3& position, float brightness, const Vector2& uv,
             const Vector3& normal = kAxisY) {
  shape.verts.push_back({position, normal, {brightness, brightness, brightness, brightness}, uv});
}

void AddFaces(BeamShape& shape, std::initializer_list<std::array<int, 3>> faces) {
  for (const auto& [a, b, c] : faces) {
    shape.faces.push_back(
        {static_cast<uint16_t>(a), static_cast<uint16_t>(b), static_cast<uint16_t>(c)});
  }
}

float RadiusAt(const BeamDef& beam, float y) {
  return beam.topRadius + (beam.bottomRadius - beam.topRadius) * y / beam.length;
}

BeamShape BuildCone(const BeamDef& beam, float alpha) {
  constexpr int kSides = 15;
  constexpr int kRingVerts = kSides + 1;  // The seam is there twice.
  constexpr float kSideAngle = 0.41887903f;
  constexpr float kOwnAlpha = 0.15f;

  BeamShape shape;
  const auto addRing = [&](float y, float radius, float brightness) {
    for (int i = 0; i <= kSides; ++i) {
      const float angle = static_cast<float>(i % kSides) * kSideAngle;
      AddVert(shape, {radius * std::cos(angle), y, radius * std::sin(angle)}, brightness,
              {static_cast<float>(i) / kSides, y / beam.length});
    }
  };
  const float brightness = alpha >= 0 ? alpha : kOwnAlpha;
  const float fadeStart = beam.length - std::min(beam.bottomBorder * beam.length, beam.length);
  addRing(0, beam.topRadius, brightness);
  addRing(fadeStart, RadiusAt(beam, fadeStart), brightness);
  addRing(beam.length, beam.bottomRadius, 0);

  for (int i = 0; i < kSides; ++i) {
    for (const int near : {i, i + kRingVerts}) {
      const int far = near + kRingVerts;
      AddFaces(shape, {{near, far, far + 1}, {near, far + 1, near + 1}});
    }
  }
  return shape;
}

constexpr int kStripRowVerts = 4;

/// Dark at both edges, and bright between the side borders.
void AddStripRow(BeamShape& shape, const BeamDef& beam, float y, float halfWidth, float alpha) {
  const float v = y / beam.length;
  const float border =
      Interp(beam.topSideBorder * beam.topRadius, beam.bottomSideBorder * beam.bottomRadius, v);
  const float inner = std::max(halfWidth - border, 0.0f);
  const float u = halfWidth == 0 ? 0.5f : border / (2 * halfWidth);
  AddVert(shape, {-halfWidth, 0, -y}, 0, {0, v});
  AddVert(shape, {-inner, 0, -y}, alpha, {u, v});
  AddVert(shape, {inner, 0, -y}, alpha, {1 - u, v});
  AddVert(shape, {halfWidth, 0, -y}, 0, {1, v});
}

/// The diagonals alternate from row to row, so that the fade shows no grain.
void JoinStripRows(BeamShape& shape, int row, bool last) {
  const int a = kStripRowVerts * row, b = a + 1, c = a + 2, d = a + 3;
  const int e = a + kStripRowVerts, f = e + 1, g = e + 2, h = e + 3;
  const bool odd = row % 2 == 1;
  odd && !last ? AddFaces(shape, {{a, e, f}, {a, f, b}}) : AddFaces(shape, {{a, e, b}, {b, e, f}});
  odd ? AddFaces(shape, {{b, f, c}, {c, f, g}}) : AddFaces(shape, {{b, g, c}, {b, f, g}});
  if (last) return AddFaces(shape, {{c, g, h}, {d, c, h}});
  odd ? AddFaces(shape, {{c, h, d}, {c, g, h}}) : AddFaces(shape, {{c, g, d}, {d, g, h}});
}

BeamShape BuildBeam(const BeamDef& beam, float alpha) {
  constexpr float kOwnAlpha = 0.4f;
  constexpr float kFadeRowLength = 15;
  constexpr int kMaxFadeRows = 4;

  const float fadeLength = beam.bottomBorder * beam.length;
  const float fadeStart = beam.length - fadeLength;
  const int rows = std::clamp(TruncateToInt(fadeLength / kFadeRowLength), 1, kMaxFadeRows);

  BeamShape shape{.constraint = RndTransformable::kBillboardZ};
  AddStripRow(shape, beam, 0, beam.topRadius, kOwnAlpha);
  for (int row = 0; row < rows; ++row) {
    const float faded = static_cast<float>(row) / rows;
    const float halfWidth = Interp(RadiusAt(beam, fadeStart), beam.bottomRadius, faded);
    const bool last = row == rows - 1;
    AddStripRow(shape, beam, last ? beam.length : fadeStart + faded * fadeLength, halfWidth,
                last ? 0 : (alpha >= 0 ? alpha : kOwnAlpha) - faded);
    JoinStripRows(shape, row, last);
  }
  return shape;
}

/// NG shapes are made along y, and then turned as a classic beam of their kind would lie.
Vtn::Matrix3 BaseRotation(const BeamDef& beam) {
  return beam.isCone ? Vtn::Matrix3{} : Vtn::Matrix3{kAxisX, -kAxisZ, kAxisY};
}

int Divisions(int wanted, int least, int otherwise) {
  return wanted >= least ? std::min(wanted, kMaxDivisions) : otherwise;
}

/// One cell of a grid, from its first corner. The diagonal changes with each cell.
void AddCell(BeamShape& shape, int corner, int rowVerts) {
  const int right = corner + 1;
  const int below = corner + rowVerts;
  const bool odd = shape.faces.size() / 2 % 2 == 1;
  odd ? AddFaces(shape, {{below, corner, below + 1}, {below + 1, corner, right}})
      : AddFaces(shape, {{corner, right, below}, {below, right, below + 1}});
}

BeamShape BuildNGCone(const BeamDef& beam, int sides) {
  constexpr int kColumnVerts = 3;
  const Vtn::Matrix3 base = BaseRotation(beam);
  // The sides lie at the radius, so the corners lie outside it.
  const Vector2 radii = SpotlightDrawer::NGRadii(beam) / std::cos(kPi / sides);

  BeamShape shape;
  for (int i = 0; i < sides; ++i) {
    const float angle = (kPi + i * kTwoPi) / sides;
    const Vector3 outward{std::cos(angle), 0, std::sin(angle)};
    const Vector3 far = (outward * radii.y + kAxisY * beam.length) * base;
    const float u = static_cast<float>(i) / sides;
    AddVert(shape, outward * radii.x * base, 1, {u, 0});
    AddVert(shape, far, 1, {u, 0.5f});
    AddVert(shape, far, 1, {u, 1});
  }
  const int nearCentre = kColumnVerts * sides;
  AddVert(shape, {}, 1, {0, 0});
  AddVert(shape, kAxisY * beam.length * base, 1, {0, 1});

  const auto forEachSide = [&](auto add) {
    for (int p = 0; p < nearCentre; p += kColumnVerts) add(p, (p + kColumnVerts) % nearCentre);
  };
  forEachSide([&](int p, int q) {
    AddFaces(shape,
             {{p, p + 1, q}, {q, p + 1, q + 1}, {q + 1, p + 1, q + 2}, {q + 2, p + 1, p + 2}});
  });
  forEachSide([&](int p, int q) { AddFaces(shape, {{p, q, nearCentre}}); });
  forEachSide([&](int p, int q) { AddFaces(shape, {{q + 2, p + 2, nearCentre + 1}}); });
  return shape;
}

BeamShape BuildNGSheet(const BeamDef& beam) {
  constexpr float kMidBow = 1;
  const int rows = Divisions(beam.sections, 2, 5);
  const int columns = Divisions(beam.segments, 3, 10);
  const Vtn::Matrix3 base = BaseRotation(beam);
  const Vector2 radii = SpotlightDrawer::NGRadii(beam);

  BeamShape shape;
  for (int i = 0; i <= rows; ++i) {
    for (int j = 0; j <= columns; ++j) {
      const float t = static_cast<float>(i) / rows;
      const float s = 2.0f * j / columns - 1;
      const Vector3 position{s * Interp(radii.x, radii.y, t), t * beam.length,
                             (1 - std::abs(s)) * kMidBow};
      AddVert(shape, position * base, 1 - t, {std::abs(s), t}, kAxisZ * base);
      if (i < rows && j < columns) AddCell(shape, i * (columns + 1) + j, columns + 1);
    }
  }
  return shape;
}

BeamShape BuildNGQuad(const BeamDef& beam, RndTransformable::Constraint constraint) {
  // The first quad that is built sets the grid of all.
  static const int kCells = Divisions(std::max(beam.sections, beam.segments), 1, 1);

  BeamShape shape{.constraint = constraint};
  for (int i = 0; i <= kCells; ++i) {
    for (int j = 0; j <= kCells; ++j) {
      const Vector2 uv = Vector2{static_cast<float>(j), static_cast<float>(i)} / kCells;
      AddVert(shape, {(2 * uv.x - 1) * beam.bottomRadius, 0, (1 - 2 * uv.y) * beam.length}, 1, uv);
    }
  }
  for (int j = 0; j < kCells; ++j) {
    for (int i = 0; i < kCells; ++i) AddCell(shape, i * (kCells + 1) + j, kCells + 1);
  }
  return shape;
}

}  // namespace

BeamShape BuildShaft(const BeamDef& beam, float alpha) {
  return beam.isCone ? BuildCone(beam, alpha) : BuildBeam(beam, alpha);
}

BeamShape BuildNGShaft(const BeamDef& beam) {
  switch (beam.shape) {
    case BeamDef::kPyramid:
      return BuildNGCone(beam, 4);
    case BeamDef::kSheet:
      return BuildNGSheet(beam);
    case BeamDef::kFacingQuad:
      return BuildNGQuad(beam, RndTransformable::kBillboardXYZ);
    case BeamDef::kTurningQuad:
      return BuildNGQuad(beam, RndTransformable::kBillboardZ);
    default:
      return BuildNGCone(beam, Divisions(beam.segments, 4, 10));
  }
}

BeamShape BuildBoard() {
  BeamShape shape;
  for (const Vector2& uv : {Vector2{0, 0}, Vector2{1, 0}, Vector2{0, 1}, Vector2{1, 1}}) {
    AddVert(shape, {uv.x - 0.5f, uv.y - 0.5f, 0}, 1, uv);
  }
  AddFaces(shape, {{0, 1, 2}, {1, 3, 2}});
  return shape;
}
