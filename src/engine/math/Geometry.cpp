#include "engine/math/Geometry.h"

#include <algorithm>

namespace {

Plane WithUnitNormal(const Plane& p) {
  const float length = Length(p.Normal());
  return length == 0 ? p : Plane{p.a / length, p.b / length, p.c / length, p.d / length};
}

/// Carries a plane by the transform whose inverse is given.
Plane Carry(const Plane& plane, const Transform& inverse) {
  const Vector3 normal = plane.Normal() * Transposed(inverse.m);
  return {normal.x, normal.y, normal.z, plane.Dot(inverse.v)};
}

}  // namespace

void Sphere::GrowToContain(const Sphere& other) {
  if (other.radius == 0) return;
  const float distance = Distance(center, other.center);
  if (radius == 0 || distance + radius <= other.radius) {
    *this = other;
  } else if (distance + other.radius > radius) {
    const float grown = (radius + distance + other.radius) / 2;
    center = Interp(center, other.center, (grown - radius) / distance);
    radius = grown;
  }
}

void Box::GrowToContain(const Vector3& point, bool first) {
  if (first) min = max = point;
  for (int axis = 0; axis < 3; ++axis) {
    min[axis] = std::min(min[axis], point[axis]);
    max[axis] = std::max(max[axis], point[axis]);
  }
}

bool Box::Clamp(Vector3& point) const {
  const Vector3 before = point;
  // Not std::clamp: a box from a scene file can be inside out.
  for (int axis = 0; axis < 3; ++axis) {
    point[axis] = std::max(min[axis], std::min(point[axis], max[axis]));
  }
  return point != before;
}

void Frustum::Set(float near, float far, float fov, float ratio) {
  planes[0] = {0, 1, 0, -near};
  planes[1] = {0, -1, 0, far};
  if (fov == 0) {
    planes[2] = {1, 0, 0, 1};
    planes[3] = {-1, 0, 0, 1};
    planes[4] = {0, 0, -1, ratio};
    planes[5] = {0, 0, 1, ratio};
    return;
  }
  const float slope = std::tan(fov / 2);
  planes[2] = WithUnitNormal({ratio, slope, 0, 0});
  planes[3] = WithUnitNormal({-ratio, slope, 0, 0});
  planes[4] = WithUnitNormal({0, slope, -1, 0});
  planes[5] = WithUnitNormal({0, slope, 1, 0});
}

Plane operator*(const Plane& plane, const Transform& t) { return Carry(plane, Inverse(t)); }

Sphere operator*(const Sphere& sphere, const Transform& t) {
  const float largest =
      std::max({LengthSquared(t.m.x), LengthSquared(t.m.y), LengthSquared(t.m.z)});
  return {sphere.center * t, sphere.radius * std::sqrt(largest)};
}

Frustum operator*(const Frustum& frustum, const Transform& t) {
  const Transform inverse = Inverse(t);
  Frustum carried = frustum;
  for (Plane& plane : carried.planes) plane = WithUnitNormal(Carry(plane, inverse));
  return carried;
}

bool operator>(const Sphere& sphere, const Frustum& frustum) {
  return std::ranges::any_of(frustum.planes, [&](const Plane& plane) {
    return plane.Dot(sphere.center) < -sphere.radius;
  });
}

bool Intersect(const Segment& segment, const Sphere& sphere) {
  const Vector3 direction = segment.end - segment.start;
  const float lengthSquared = LengthSquared(direction);
  const float along =
      lengthSquared == 0 ? 0 : Dot(sphere.center - segment.start, direction) / lengthSquared;
  const Vector3 nearest = segment.At(std::clamp(along, 0.0f, 1.0f));
  return DistanceSquared(nearest, sphere.center) <= sphere.radius * sphere.radius;
}

bool Intersect(const Segment& segment, const Triangle& triangle, bool oneSided, float& t) {
  const Vector3 direction = segment.end - segment.start;
  const float approach = -Dot(direction, triangle.normal);
  if (approach == 0 || (oneSided && approach < 0)) return false;

  const Vector3 offset = segment.start - triangle.origin;
  const float along = Dot(offset, triangle.normal) / approach;
  const Vector3 moment = Cross(offset, direction);
  const float u = Dot(triangle.edge2, moment) / approach;
  const float v = -Dot(triangle.edge1, moment) / approach;
  const bool hit = along >= 0 && along <= 1 && u >= 0 && v >= 0 && u + v <= 1;
  if (hit) t = along;
  return hit;
}

void Intersect(const Vtn::Ray& a, const Vtn::Ray& b, Vector2& out) {
  const float crossing = Cross(a.dir, b.dir);
  out = crossing == 0 ? a.base : a.base + a.dir * (Cross(b.base - a.base, b.dir) / crossing);
}
