#include "engine/rnd/anim/RndTransAnim.h"

#include <cmath>

#include "engine/math/Spline.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

/// Brings `frame` into the first pass of a repeating path, and gives how far the passes before it
/// have travelled.
Vector3 WrapIntoPath(const Keys<Vector3>& path, float& frame) {
  const float period = path.LastFrame() - path.FirstFrame();
  if (period == 0) return {};
  const float passes = std::floor((frame - path.FirstFrame()) / period);
  frame -= passes * period;
  return passes * (path.back().value - path.front().value);
}

Vtn::Matrix3 BlendRotation(const TransAnimKeys& keys, float frame, const Vtn::Matrix3& present,
                           float blend) {
  Vtn::Quat q;
  if (keys.rotSpline) {
    QuatSpline(keys.rot, frame, q);
  } else {
    keys.rot.AtFrame(frame, q);
  }
  if (blend != 1) {
    q = Interp(Vtn::Quat::FromMatrix(keys.scale.empty() ? present : Unscaled(present)), q, blend);
  }
  return MakeRotMatrix(q);
}

/// Removes the keys from frame `start` up to, and not including, frame `end`.
template <class T>
void RemoveKeysBetween(Keys<T>& keys, float start, float end) {
  const auto keyAt = [&keys](float frame) {
    if (keys.empty() || frame > keys.LastFrame()) return keys.end();
    return keys.begin() + keys.IndexOf(keys.BracketAt(frame).next);
  };
  const auto first = keyAt(start);
  keys.erase(first, std::max(first, keyAt(end)));
}

}  // namespace

DataNode RndTransAnim::Handle(DataArray* msg, bool warn) {
  using Self = RndTransAnim;
  static const MessageTable<Self> kMessages{
      {"trans", &Self::mTrans},
      {"set_trans", &Self::SetTrans},
      {"num_trans_keys", [](Self& self) { return self.TransKeys().size(); }},
      {"num_rot_keys", [](Self& self) { return self.RotKeys().size(); }},
      {"num_scale_keys", [](Self& self) { return self.ScaleKeys().size(); }},
      {"add_trans_key",
       [](Self& self, float x, float y, float z, float frame) {
         self.TransKeys().Add({x, y, z}, frame, false);
       }},
      {"add_rot_key",
       [](Self& self, float x, float y, float z, float frame) {
         const Vector3 angles = Vector3{x, y, z} * kRadiansPerDegree;
         self.RotKeys().Add(Vtn::Quat::FromEuler(angles), frame, false);
       }},
      {"add_scale_key",
       [](Self& self, float x, float y, float z, float frame) {
         self.ScaleKeys().Add({x, y, z}, frame, false);
       }},
      {"remove_trans_keys",
       [](Self& self, float start, float end) { RemoveKeysBetween(self.TransKeys(), start, end); }},
      {"remove_rot_keys",
       [](Self& self, float start, float end) { RemoveKeysBetween(self.RotKeys(), start, end); }},
      {"set_trans_spline", [](Self& self, bool on) { self.PlayedKeys().transSpline = on; }},
      {"set_scale_spline", [](Self& self, bool on) { self.PlayedKeys().scaleSpline = on; }},
      {"set_rot_slerp", [](Self& self, bool on) { self.PlayedKeys().rotSlerp = on; }},
  };
  return kMessages.Dispatch<KeyAnimatorBase>(*this, msg, warn);
}

bool RndTransAnim::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndTransAnim> kProperties{
      {"keys_owner", &RndTransAnim::KeysOwner, &RndTransAnim::SetKeysOwner},
  };
  return kProperties.Sync<RndAnimatable>(*this, value, path, index, op);
}

void RndTransAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndTransAnim*>(from);
  if (!source) return;
  mTrans = source->mTrans;
  CopyKeys(*source, type);
}

void RndTransAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 5) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  TransAnimKeys& keys = OwnKeys();
  in >> mTrans;
  if (rev != 2) in >> keys.rot >> keys.trans;
  LoadKeysOwner(in);
  if (rev >= 4) in >> keys.transSpline;
  in >> keys.repeatTrans;
  if (rev >= 4) in >> keys.scale >> keys.scaleSpline;
  if (rev >= 2) in >> keys.followPath;
  if (rev >= 4) in >> keys.rotSlerp;
  if (rev >= 7) in >> keys.rotSpline;
}

void RndTransAnim::SetTrans(RndTransformable* trans) { mTrans = trans; }

void RndTransAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (mTrans) MakeTransform(frame, mTrans->DirtyLocalXfm(), false, blend);
}

float RndTransAnim::StartFrame() {
  return std::min({TransKeys().FirstFrame(), RotKeys().FirstFrame(), ScaleKeys().FirstFrame()});
}

float RndTransAnim::EndFrame() {
  return std::max({TransKeys().LastFrame(), RotKeys().LastFrame(), ScaleKeys().LastFrame()});
}

void RndTransAnim::SetKey(float frame) {
  if (!mTrans) return;
  const Transform& xfm = mTrans->LocalXfm();
  TransKeys().Add(xfm.v, frame, true);
  RotKeys().Add(Vtn::Quat::FromMatrix(Normalized(xfm.m)), frame, true);
  ScaleKeys().Add(MakeScale(xfm.m), frame, true);
}

void RndTransAnim::MakeTransform(float frame, Transform& xfm, bool whole, float blend) const {
  const RndTransAnim* source = this;
  while (!source->OwnsKeys()) source = source->KeysOwner();
  const TransAnimKeys& keys = source->OwnKeys();
  const Transform present = xfm;
  if (whole) xfm = {};

  const bool hasPath = !keys.trans.empty();
  Vector3 heading;
  if (hasPath) {
    const Vector3 travelled = keys.repeatTrans ? WrapIntoPath(keys.trans, frame) : Vector3{};
    Vector3 position;
    InterpVector(keys.trans, keys.transSpline, frame, position,
                 keys.followPath ? &heading : nullptr);
    xfm.v = Interp(present.v, position + travelled, blend);
  }

  const bool turns = !keys.rot.empty();
  if (turns) xfm.m = BlendRotation(keys, frame, present.m, blend);
  const bool follows = hasPath && keys.followPath;
  if (follows) xfm.m = MakeRotMatrix(heading, turns ? xfm.m.z : kAxisZ);

  if (keys.scale.empty()) return;
  Vector3 scale;
  InterpVector(keys.scale, keys.scaleSpline, frame, scale, nullptr);
  if (blend != 1) scale = Interp(MakeScale(present.m), scale, blend);
  const bool unscaled = whole || turns || follows;
  xfm.m = unscaled ? Scaled(xfm.m, scale) : mRescaler.WithScale(xfm.m, scale);
}
