#pragma once

// The geometry that a mesh's source can ask for. Flat shapes stand in the x-z plane and face -y;
// round ones turn about z. All are centred on the origin. See docs/data-formats.md.

#include <functional>
#include <vector>

#include "engine/rnd/mesh/MeshGeometry.h"
#include "mkdisc/shapes/Outline.h"

namespace mkdisc {

struct Shape {
  void Append(const Shape& other);
  /// Keeps the outside out, also under a mirroring transform.
  void Place(const Transform& xfm);
  void TurnInsideOut();
  /// Gives each vertex the mean normal of its faces.
  void ComputeNormals();
  /// Gives each face vertices of its own, with its normal.
  void Facet();

  std::vector<MeshVert> verts;
  std::vector<MeshFace> faces;
};

/// The part of a full turn that a round shape covers, in radians.
struct Sweep {
  float from = 0;
  float to = kTwoPi;
  int segments = 32;
};

/// A sheet of quads. Seen from the front, `vertAt(column, row)` runs to the right and down.
Shape MakeSheet(int columns, int rows, const std::function<MeshVert(int, int)>& vertAt);
Shape MakeQuad(const Vector2& size, int columns, int rows);
/// The sweep runs clockwise from the top.
Shape MakeRing(float outerRadius, float innerRadius, const Sweep& sweep);
Shape MakeDisc(float radius, const Sweep& sweep);
/// These two take a closed, clockwise outline.
Shape MakePolygon(const Outline& outline);
Shape MakeExtrusion(const Outline& outline, float depth);
/// Each half of a rounded edge has `segments` faces across it.
Shape MakeBox(const Vector3& size, float radius, int segments);
/// The profile is of radii and heights, from the top down. The sweep runs from the back, round the
/// left side.
Shape MakeLathe(const Outline& profile, const Sweep& sweep);
Shape MakeSphere(float radius, int rows, const Sweep& sweep);
Shape MakeTorus(float radius, float tubeRadius, int rows, const Sweep& sweep);

/// Maps the whole texture onto the shape's extent along two axes.
void ProjectUv(Shape& shape, int rightAxis, int upAxis);
/// How far along an axis of the box a point lies, from 0 to 1.
float FractionAlong(const Box& box, int axis, const Vector3& point);

}  // namespace mkdisc
