#pragma once

/// The shapes used for bounds, culling and collision, and the tests between them.

#include <array>

#include "engine/math/Transform.h"

/// The points where a x + b y + c z + d is 0. The normal (a, b, c) points to the front.
struct Plane {
  float a = 0;
  float b = 0;
  float c = 0;
  float d = 0;

  static constexpr Plane Through(const Vector3& point, const Vector3& normal) {
    return {normal.x, normal.y, normal.z, -::Dot(normal, point)};
  }

  constexpr Vector3 Normal() const { return {a, b, c}; }

  /// Positive in front and negative behind: the distance, if the normal has unit length.
  constexpr float Dot(const Vector3& point) const { return ::Dot(Normal(), point) + d; }

  constexpr Plane Flipped() const { return {-a, -b, -c, -d}; }
  constexpr bool operator==(const Plane&) const = default;
};

struct Segment {
  Vector3 start;
  Vector3 end;

  constexpr Vector3 At(float t) const { return Interp(start, end, t); }
};

/// A bounding sphere. Radius 0 means that there is none.
struct Sphere {
  Vector3 center;
  float radius = 0;

  /// Becomes the smallest sphere that holds both.
  void GrowToContain(const Sphere& other);

  constexpr bool operator==(const Sphere&) const = default;
};

/// A box along the axes.
struct Box {
  Vector3 min;
  Vector3 max;

  /// With `first`, the box starts afresh as that one point.
  void GrowToContain(const Vector3& point, bool first);

  /// Moves the point to the nearest place in the box, and tells whether it had to.
  bool Clamp(Vector3& point) const;

  constexpr Vector3 Center() const { return (min + max) * 0.5f; }
  constexpr Vector3 Size() const { return max - min; }
  constexpr bool operator==(const Box&) const = default;
};

struct Triangle {
  Vector3 origin;
  Vector3 edge1;
  Vector3 edge2;
  Vector3 normal;  ///< edge1 x edge2, not normalised

  /// The front is the side from which the corners run counter-clockwise.
  static constexpr Triangle FromCorners(const Vector3& a, const Vector3& b, const Vector3& c) {
    return {a, b - a, c - a, Cross(b - a, c - a)};
  }
};

/// What a camera sees: six planes with unit normals that face inward.
struct Frustum {
  std::array<Plane, 6> planes;  ///< near, far, left, right, top, bottom

  /// The volume in camera space, looking along y. `fov` is the vertical angle in radians, and
  /// `ratio` is height over width. An angle of 0 gives an orthographic view two units wide.
  void Set(float near, float far, float fov, float ratio);
};

namespace Vtn {

/// A line in the plane.
struct Ray {
  Vector2 base;
  Vector2 dir;
};

}  // namespace Vtn

/// Every point keeps its side of the plane. Under scale the normal changes length.
Plane operator*(const Plane& plane, const Transform& t);
inline void Multiply(const Plane& plane, const Transform& t, Plane& out) { out = plane * t; }

constexpr Segment operator*(const Segment& s, const Transform& t) {
  return {s.start * t, s.end * t};
}

/// The radius grows by the largest of the three scales.
Sphere operator*(const Sphere& sphere, const Transform& t);

Frustum operator*(const Frustum& frustum, const Transform& t);

/// True when the sphere is outside: wholly behind one of the planes.
bool operator>(const Sphere& sphere, const Frustum& frustum);

/// True when any part of the segment lies in the sphere.
bool Intersect(const Segment& segment, const Sphere& sphere);

/// On a hit, t is the fraction along the segment. With `oneSided`, only the front can be hit.
bool Intersect(const Segment& segment, const Triangle& triangle, bool oneSided, float& t);

/// Where two lines cross; the base of a when they are parallel.
void Intersect(const Vtn::Ray& a, const Vtn::Ray& b, Vector2& out);
