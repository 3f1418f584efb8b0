#include "engine/rnd/scene/Projection.h"

#include "engine/rnd/scene/RndCam.h"

Transform Flattened(const Transform& world, const Transform& target, const Plane& worldPlane) {
  const Vtn::Matrix3 unturn = Transposed(target.m);
  const Transform toTarget{unturn, -target.v * unturn};
  const auto [a, b, c, d] = worldPlane * toTarget;
  if (b == 0) return world;
  const Transform ontoPlane{{{1, -a / b, 0}, {0, 0, 0}, {0, -c / b, 1}}, {0, -d / b, 0}};
  return world * toTarget * ontoPlane * target;
}

float ScreenSize(const Sphere& sphere, RndCam& cam) {
  constexpr float kSizeAtTheEye = 1e30f;
  const Vector3& forward = cam.WorldXfm().m.y;
  const float depth = Dot(sphere.center, forward) + cam.InverseWorldXfm().v.y;
  if (depth == 0) return kSizeAtTheEye;
  return std::abs(sphere.radius * cam.LocalProjection().m.z.y / depth) * cam.ScreenRect().h;
}
