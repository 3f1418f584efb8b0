#pragma once

#include "engine/rnd/scene/ChildList.h"
#include "engine/rnd/scene/RndDrawable.h"

/// The drawables of a scene or group, bounded and collided as one.
class DrawList : public ChildList<RndDrawable> {
 public:
  /// Whether CollideShowing must find the nearest hit, or any will do.
  enum class Hit { kNearest, kFirstFound };

  void Draw() const {
    ForEach([](RndDrawable& drawable) { drawable.Draw(); });
  }
  /// In world space, and wide enough for wherever their animations take them.
  Sphere TotalSphere() const;
  /// The same, with its centre in the space of `holder`, a world transform.
  Sphere TotalSphereIn(const Transform& holder) const;
  RndDrawable* Collide(Segment segment, Hit wanted, float& distance, Plane& plane) const;
  int CollidePlane(const Plane& plane) const;
  void CollideList(const Segment& segment, std::vector<RndDrawable::Collision>& hits) const;
};
