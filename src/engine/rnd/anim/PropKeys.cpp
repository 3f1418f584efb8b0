#include "engine/rnd/anim/PropKeys.h"

#include <cmath>

#include "engine/obj/ObjUtil.h"
#include "engine/rnd/anim/TypedPropKeys.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/system/data/DataRestricted.h"

namespace {

/// Keys that are closer than this count as being at one frame.
constexpr float kFrameTolerance = 0.0001f;

/// Paths are evaluated when they are used, so a command in one would let a scene file run scripts.
bool IsPlainPath(DataArray* path) {
  return path->Size() == 0 || (!path->Node(0).LiteralText().empty() && DataIsPlain(DataNode(path)));
}

}  // namespace

std::unique_ptr<PropKeys> PropKeys::Create(AnimKeysType type, Vtn::Object* owner,
                                           Vtn::Object* target) {
  switch (type) {
    case kFloat:
      return std::make_unique<FloatKeys>(owner, target);
    case kColor:
      return std::make_unique<ColorKeys>(owner, target);
    case kObject:
      return std::make_unique<ObjectKeys>(owner, target);
    case kBool:
      return std::make_unique<BoolKeys>(owner, target);
    case kQuat:
      return std::make_unique<QuatKeys>(owner, target);
    case kVector3:
      return std::make_unique<Vector3Keys>(owner, target);
  }
  return nullptr;
}

PropKeys::ExceptionID PropKeys::PropExceptionID(const Vtn::Object* target, const DataArray* path) {
  struct Rule {
    std::string_view name;
    const char* className;
    ExceptionID id;
  };
  static constexpr Rule kRules[] = {
      {"rotation", "Trans", kTransQuat},
      {"scale", "Trans", kTransScale},
      {"position", "Trans", kTransPos},
      {"event", "ObjectDir", kDirEvent},
  };
  if (!target || !path || path->Size() != 1 || path->Type(0) != kDataSymbol) return kNoException;
  const std::string_view name = path->Node(0).LiteralText();
  for (const Rule& rule : kRules) {
    if (name == rule.name && IsASubclass(target->ClassName(), rule.className)) return rule.id;
  }
  return kNoException;
}

PropKeys::PropKeys(AnimKeysType type, Vtn::Object* owner, Vtn::Object* target)
    : mTarget(owner, target), mKeysType(type) {}

void PropKeys::SetTarget(Vtn::Object* target) {
  if (mTarget.Is(target)) return;
  const bool hasPath =
      PropExceptionID(target, mProp) != kNoException || GetPropertyVal(target, mProp);
  if (!hasPath) mProp = nullptr;
  mTarget = target;
  SetPropExceptionID();
}

void PropKeys::SetProp(const DataNode& path) {
  if (path.Type() == kDataArray) mProp = path.LiteralArray()->Clone();
  SetPropExceptionID();
}

void PropKeys::SetPropExceptionID() {
  mException = PropExceptionID(mTarget, mProp);
  mTrans = dynamic_cast<RndTransformable*>(Target());
}

void PropKeys::SetFrame(float frame) {
  if (IsBound()) Apply(frame);
}

int PropKeys::SetKey(float frame) {
  if (!IsBound()) return -1;
  int index = FindKey(frame);
  if (index < 0) index = AddPlaceholder(frame);
  SetToCurrentVal(index);
  return index;
}

int PropKeys::FindKey(float frame) const {
  float keyFrame = 0;
  for (int i = 0; FrameFromIndex(i, keyFrame); ++i) {
    if (std::abs(keyFrame - frame) < kFrameTolerance) return i;
  }
  return -1;
}

void PropKeys::Load(BinStream& in, int rev) {
  if (rev >= 7) {
    in.Skip(sizeof(AnimKeysType));  // The animator has read the type once already.
    in >> mTarget;
    LoadProp(in);
    mInterpolation = mKeysType == kObject || mKeysType == kBool ? kStep : kLinear;
  }
  if (rev >= 8) in >> mInterpolation;
  SetPropExceptionID();
  LoadKeys(in, rev);
}

void PropKeys::LoadProp(BinStream& in) {
  in >> mProp;
  if (!mProp || IsPlainPath(mProp)) return;
  mProp = nullptr;
  in.SetFailed("an animated property's path must be a name and plain values");
}

void PropKeys::Copy(const PropKeys& from) {
  mInterpolation = from.mInterpolation;
  CopyKeys(from);
}
