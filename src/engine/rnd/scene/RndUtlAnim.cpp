// The utilities that need transform animators.

#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/rnd/scene/RndUtl.h"

void CalcSphere(RndTransAnim* anim, Sphere& sphere) {
  sphere = {};
  const Keys<Vector3>& keys = anim->TransKeys();
  if (keys.empty()) return;
  RndTransformable* parent = anim->Trans() ? anim->Trans()->TransParent() : nullptr;
  const Transform toWorld = parent ? parent->WorldXfm() : Transform{};
  Box box;
  for (const Key<Vector3>& key : keys) box.GrowToContain(key.value * toWorld, &key == keys.data());
  const Vector3 size = box.Size();
  sphere = {box.Center(), 0.5f * std::max({size.x, size.y, size.z})};
}

void AddMotionSphere(RndTransformable* object, Sphere& sphere) {
  for (; object; object = object->TransParent()) {
    Sphere motion;
    if (auto* anim = dynamic_cast<RndTransAnim*>(AnimController(object))) CalcSphere(anim, motion);
    if (motion.radius == 0) continue;
    if (sphere.radius == 0) {
      sphere = motion;
    } else {
      sphere.radius += motion.radius;
      sphere.center += motion.center - object->WorldXfm().v;
    }
  }
}

void TransformKeys(RndTransAnim* anim, const Transform& xfm) {
  const Vector3 scale = MakeScale(xfm.m);
  const auto turn = Vtn::Quat::FromMatrix(Unscaled(xfm.m));
  for (Key<Vector3>& key : anim->TransKeys()) key.value = key.value * xfm;
  for (Key<Vector3>& key : anim->ScaleKeys()) key.value = Scaled(key.value, scale);
  for (Key<Vtn::Quat>& key : anim->RotKeys()) key.value = key.value * turn;
}
