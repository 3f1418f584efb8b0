#include "engine/rnd/scene/DrawList.h"

#include <optional>

#include "engine/rnd/scene/RndTransformable.h"
#include "engine/rnd/scene/RndUtl.h"

Sphere DrawList::TotalSphere() const {
  Sphere total;
  ForEach([&](RndDrawable& drawable) {
    Sphere sphere;
    drawable.MakeWorldSphere(sphere, true);
    AddMotionSphere(dynamic_cast<RndTransformable*>(&drawable), sphere);
    total.GrowToContain(sphere);
  });
  return total;
}

Sphere DrawList::TotalSphereIn(const Transform& holder) const {
  const Sphere world = TotalSphere();
  return {(world.center - holder.v) * FastInverse(holder.m), world.radius};
}

RndDrawable* DrawList::Collide(Segment segment, Hit wanted, float& distance, Plane& plane) const {
  RndDrawable* nearest = nullptr;
  distance = 1;
  ForEach([&](RndDrawable& drawable) {
    if (nearest && wanted == Hit::kFirstFound) return;
    float fraction = 0;
    if (RndDrawable* hit = drawable.Collide(segment, fraction, plane)) {
      // Only something nearer can meet the shortened segment.
      nearest = hit;
      segment.end = segment.At(fraction);
      distance *= fraction;
    }
  });
  return nearest;
}

int DrawList::CollidePlane(const Plane& plane) const {
  std::optional<int> common;
  ForEach([&](RndDrawable& drawable) {
    if (common == RndDrawable::kAcrossPlane) return;
    const int side = drawable.CollidePlane(plane);
    common = side == common.value_or(side) ? side : RndDrawable::kAcrossPlane;
  });
  return common.value_or(RndDrawable::kBehindPlane);
}

void DrawList::CollideList(const Segment& segment,
                           std::vector<RndDrawable::Collision>& hits) const {
  ForEach([&](RndDrawable& drawable) { drawable.CollideList(segment, hits); });
}
