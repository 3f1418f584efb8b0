// What scripts can ask of a transformable. They give and get angles in degrees.

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/system/Debug.h"

namespace {

using Trans = RndTransformable;

constexpr int kNumAxes = 3;

/// The message's three numbers from argument `3 * nth` on.
Vector3 VectorArgument(const DataArray* msg, int nth = 0) {
  const int first = Message::kFirstArg + kNumAxes * nth;
  return {msg->Float(first), msg->Float(first + 1), msg->Float(first + 2)};
}

bool CheckAxis(const Trans& self, int axis) {
  if (axis >= 0 && axis < kNumAxes) return true;
  Warn("%s has no axis %d", PathName(&self), axis);
  return false;
}

// The vectors that scripts read.

Vector3 LocalPos(Trans& self) { return self.LocalXfm().v; }
Vector3 LocalScale(Trans& self) { return MakeScale(self.LocalXfm().m); }
Vector3 LocalRot(Trans& self) {
  return MakeEuler(Normalized(self.LocalXfm().m)) * kDegreesPerRadian;
}
/// Unlike LocalRot, these are the angles that go with LocalScale.
Vector3 UnscaledLocalRot(Trans& self) {
  return MakeEuler(Unscaled(self.LocalXfm().m)) * kDegreesPerRadian;
}
Vector3 WorldPos(Trans& self) { return self.WorldXfm().v; }
Vector3 WorldForward(Trans& self) { return self.WorldXfm().m.y; }
Vector3 WorldRot(Trans& self) { return MakeEuler(self.WorldXfm().m) * kDegreesPerRadian; }

/// {object get_... $x $y $z}
template <Vector3 (&kRead)(Trans&)>
constexpr auto kGetVector = [](Trans& self, DataArray* msg) {
  const Vector3 vector = kRead(self);
  for (int axis = 0; axis < kNumAxes; ++axis) msg->Var(Message::kFirstArg + axis) = vector[axis];
};

/// {object get_..._index axis}
template <Vector3 (&kRead)(Trans&)>
constexpr auto kGetAxis =
    [](Trans& self, int axis) -> float { return CheckAxis(self, axis) ? kRead(self)[axis] : 0; };

constexpr auto kSetPosAxis = [](Trans& self, int axis, float value) {
  if (CheckAxis(self, axis)) self.DirtyLocalXfm().v[axis] = value;
};

constexpr auto kSetRotAxis = [](Trans& self, int axis, float degrees) {
  if (!CheckAxis(self, axis)) return;
  Vector3 angles;
  Vector3 scale;
  MakeEulerScale(self.LocalXfm().m, angles, scale);
  angles[axis] = degrees * kRadiansPerDegree;
  self.SetLocalRot(Scaled(MakeRotMatrix(angles, true), scale));
};

constexpr auto kSetScaleAxis = [](Trans& self, int axis, float value) {
  if (!CheckAxis(self, axis)) return;
  Vector3 scale = LocalScale(self);
  scale[axis] = value;
  SetLocalScale(&self, scale);
};

constexpr auto kSetRotMatrix = [](Trans& self, DataArray* msg) {
  self.SetLocalRot(
      Vtn::Matrix3{VectorArgument(msg, 0), VectorArgument(msg, 1), VectorArgument(msg, 2)});
};

constexpr auto kCopyLocalTo = [](Trans& self, const DataArrayPtr& objects) {
  for (int i = objects->Size() - 1; i >= 0; --i) {
    if (auto* object = objects->Obj<Trans>(i)) object->SetLocalXfm(self.LocalXfm());
  }
};

}  // namespace

DataNode RndTransformable::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Trans> kMessages{
      {"set_local_pos", [](Trans& self, DataArray* msg) { self.SetLocalPos(VectorArgument(msg)); }},
      {"set_local_pos_index", kSetPosAxis},
      {"get_local_pos", kGetVector<LocalPos>},
      {"get_local_pos_index", kGetAxis<LocalPos>},
      {"set_local_rot", [](Trans& self, DataArray* msg) { self.SetLocalRot(VectorArgument(msg)); }},
      {"set_local_rot_index", kSetRotAxis},
      {"set_local_rot_mat", kSetRotMatrix},
      {"get_local_rot", kGetVector<LocalRot>},
      {"get_local_rot_index", kGetAxis<UnscaledLocalRot>},
      {"set_local_scale",
       [](Trans& self, DataArray* msg) { SetLocalScale(&self, VectorArgument(msg)); }},
      {"set_local_scale_index", kSetScaleAxis},
      {"get_local_scale", kGetVector<LocalScale>},
      {"get_local_scale_index", kGetAxis<LocalScale>},
      {"normalize_local", [](Trans& self) { self.SetLocalRot(Normalized(self.LocalXfm().m)); }},
      {"copy_local_to", kCopyLocalTo},
      {"get_world_pos", kGetVector<WorldPos>},
      {"get_world_rot", kGetVector<WorldRot>},
      {"get_world_forward", kGetVector<WorldForward>},
      {"set_constraint",
       [](Trans& self, Constraint constraint, std::optional<Trans*> target) {
         self.SetTransConstraint(constraint, target.value_or(nullptr), false);
       }},
      {"set_trans_parent",
       [](Trans& self, Trans* parent, std::optional<bool> recalcLocal) {
         self.SetTransParent(parent, recalcLocal.value_or(false));
       }},
      {"trans_parent", &Trans::TransParent},
  };
  const DataNode result = kMessages.Dispatch<>(*this, msg, false);
  return result.IsUnhandled() && IsPlain() ? Vtn::Object::Handle(msg, warn) : result;
}
