#include "engine/rnd/anim/TypedPropKeys.h"

#include "engine/math/Rotation.h"
#include "engine/math/Spline.h"
#include "engine/obj/ObjUtil.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/anim/ReadObject.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

/// The Catmull-Rom curve from p1, at t = 0, to p2.
float CalcSpline(float t, float p0, float p1, float p2, float p3) {
  const float t2 = t * t;
  return 0.5f * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * t2 +
                 (-p0 + 3 * p1 - 3 * p2 + p3) * t2 * t);
}

template <class T>
std::optional<T> StepAt(const Keys<T>& keys, float frame) {
  if (keys.empty()) return std::nullopt;
  return keys.BracketAt(frame).prev->value;
}

/// `value` stands for an empty list.
template <class List, class T>
T ValueAt(const List& keys, float frame, T value) {
  keys.AtFrame(frame, value);
  return value;
}

float SplineAt(const Keys<float>& keys, float frame) {
  const auto [prev, next, t] = keys.BracketAt(frame);
  if (keys.size() < 3 || prev == next) return ValueAt(keys, frame, 0.0f);
  const Key<float>* before = prev == &keys.front() ? prev : prev - 1;
  const Key<float>* after = next == &keys.back() ? next : next + 1;
  return CalcSpline(t, before->value, prev->value, next->value, after->value);
}

}  // namespace

std::optional<float> FloatKeys::FloatAt(float frame) const {
  switch (GetInterpolation()) {
    case kStep:
      return StepAt(mKeys, frame);
    case kLinear:
      return ValueAt(mKeys, frame, 0.0f);
    case kSpline:
      return SplineAt(mKeys, frame);
    default:
      return 0.0f;
  }
}

void FloatKeys::Apply(float frame) {
  if (Exception() != kNoException) return;
  if (const auto value = FloatAt(frame)) Target()->SetProperty(Prop(), *value);
}

void FloatKeys::SetToCurrentVal(int index) {
  if (const auto value = GetPropertyVal(Target(), Prop())) mKeys[index].value = value->Float();
}

std::optional<Vtn::Color> ColorKeys::ColorAt(float frame) const {
  if (GetInterpolation() == kStep) return StepAt(mKeys, frame);
  return GetInterpolation() == kLinear ? ValueAt(mKeys, frame, kBlack) : kBlack;
}

void ColorKeys::Apply(float frame) {
  if (Exception() != kNoException) return;
  if (const auto color = ColorAt(frame)) Target()->SetProperty(Prop(), color->Pack());
}

void ColorKeys::SetToCurrentVal(int index) {
  const auto value = GetPropertyVal(Target(), Prop());
  if (!value) return;
  mKeys[index].value = kBlack;
  mKeys[index].value.Unpack(value->Int());
}

bool BoolKeys::BoolAt(float frame) const { return ValueAt(mKeys, frame, false); }

void BoolKeys::Apply(float frame) {
  if (Exception() == kNoException) Target()->SetProperty(Prop(), BoolAt(frame));
}

void BoolKeys::SetToCurrentVal(int index) {
  if (const auto value = GetPropertyVal(Target(), Prop())) mKeys[index].value = value->Bool();
}

std::optional<Vtn::Quat> QuatKeys::QuatAt(float frame) const {
  if (mKeys.empty()) return std::nullopt;
  Vtn::Quat q;
  switch (GetInterpolation()) {
    case kStep:
      return StepAt(mKeys, frame);
    case kLinear:
    case kSlerp:
      return ValueAt(mKeys, frame, q);
    case kSpline:
      QuatSpline(mKeys, frame, q);
      return q;
  }
  return std::nullopt;
}

void QuatKeys::Apply(float frame) {
  RndTransformable* trans = TransFor(kTransQuat);
  const auto q = QuatAt(frame);
  if (trans && q) trans->SetLocalRot(Scaled(MakeRotMatrix(*q), MakeScale(trans->LocalXfm().m)));
}

void QuatKeys::SetToCurrentVal(int index) {
  if (const RndTransformable* trans = TransFor(kTransQuat)) {
    mKeys[index].value.Set(Normalized(trans->LocalXfm().m));
  }
}

std::optional<Vector3> Vector3Keys::Vector3At(float frame) const {
  const Interpolation kind = GetInterpolation();
  if (kind == kStep) return StepAt(mKeys, frame);
  if (mKeys.empty() || (kind != kLinear && kind != kSpline)) return std::nullopt;
  Vector3 v;
  InterpVector(mKeys, kind == kSpline, frame, v, nullptr);
  return v;
}

void Vector3Keys::Apply(float frame) {
  const auto v = Vector3At(frame);
  if (!v) return;
  if (RndTransformable* trans = TransFor(kTransPos)) trans->SetLocalPos(*v);
  if (RndTransformable* trans = TransFor(kTransScale)) {
    // Going through angles gives a whole rotation even where a scale of zero has flattened the
    // rows.
    const Vector3 angles = MakeEuler(Normalized(trans->LocalXfm().m));
    trans->SetLocalRot(Scaled(MakeRotMatrix(angles), *v));
  }
}

void Vector3Keys::SetToCurrentVal(int index) {
  Vector3& value = mKeys[index].value;
  if (const RndTransformable* trans = TransFor(kTransPos)) value = trans->LocalXfm().v;
  if (const RndTransformable* trans = TransFor(kTransScale)) value = MakeScale(trans->LocalXfm().m);
}

Vtn::Object* ObjectKeys::ObjectAt(float frame) const {
  return ValueAt<ObjKeys, Vtn::Object*>(mKeys, frame, nullptr);
}

void ObjectKeys::Apply(float frame) {
  if (Exception() != kDirEvent) Target()->SetProperty(Prop(), ObjectAt(frame));
}

void ObjectKeys::SetToCurrentVal(int index) {
  if (Exception() == kDirEvent) return;
  if (const auto value = GetPropertyVal(Target(), Prop())) mKeys[index].value = value->GetObj();
}

void ObjectKeys::LoadKeys(BinStream& in, int rev) {
  mKeys.Load(in, [&] {
    ObjectDir* dir = rev >= 9 ? ReadObject<ObjectDir>(in, Owner()) : nullptr;
    return ReadObject<Vtn::Object>(in, Owner(), dir);
  });
}

void ObjectKeys::Save(BinStream& out) const {
  out << NumKeys();
  for (const auto& [object, frame] : mKeys) {
    const ObjectDir* dir = object ? object->Dir() : nullptr;
    out << (dir ? std::string_view(dir->Name()) : "") << object << frame;
  }
}
