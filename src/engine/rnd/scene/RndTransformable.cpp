#include "engine/rnd/scene/RndTransformable.h"

#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/DebugShapes.h"
#include "engine/rnd/scene/Projection.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/system/SystemConfig.h"

namespace {

constexpr float kHighlightAxisLength = 3;

/// Keeps `up` as the z row, and turns about it so that y is as near to `forward` as can be.
Vtn::Matrix3 TurnedAbout(const Vector3& up, const Vector3& forward) {
  const Vector3 right = Normalized(Cross(forward, up));
  return {right, Cross(up, right), up};
}

}  // namespace

void RndTransformable::Init() {
  Register<RndTransformable>();
  const DataArray* plane = FindSystemConfig("rnd", "shadow_plane");
  sShadowPlane =
      plane ? Plane{plane->Float(1), plane->Float(2), plane->Float(3), plane->Float(4)} : Plane{};
}

RndTransformable::RndTransformable() = default;

RndTransformable::~RndTransformable() {
  if (mParent) std::erase(mParent->mChildren, this);
  for (RndTransformable* child : mChildren) {
    child->mParent = nullptr;
    child->SetDirty();
  }
}

bool RndTransformable::SyncProperty(DataNode&, DataArray* path, int index, PropOp) {
  return index == path->Size();
}

void RndTransformable::Copy(const Vtn::Object* from, CopyType type) {
  if (IsPlain()) Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const RndTransformable*>(from);
  if (!source) return;
  mWorldXfm = source->mWorldXfm;
  SetLocalXfm(source->mLocalXfm);
  if (type != kCopyMerge) {
    mPreserveScale = source->mPreserveScale;
    mConstraint = source->mConstraint;
  }
  if (mConstraint == source->mConstraint) mTarget = source->mTarget;
  SetTransParent(source->mParent);
}

void RndTransformable::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (mParent.Is(from)) SetTransParent(dynamic_cast<RndTransformable*>(to));
}

void RndTransformable::Highlight() { UtilDrawAxes(WorldXfm(), kHighlightAxisLength, Vtn::Color{}); }

void RndTransformable::SetLocalRot(const Vector3& degrees) {
  SetLocalRot(MakeRotMatrix(degrees * kRadiansPerDegree, true));
}

void RndTransformable::SetWorldXfm(const Transform& xfm) {
  mWorldXfm = xfm;
  mDirty = false;
  UpdatedWorldXfm();
  DirtyChildren();
}

void RndTransformable::SetDirtyForce() {
  mDirty = true;
  DirtyChildren();
}

void RndTransformable::DirtyChildren() {
  for (RndTransformable* child : mChildren) child->SetDirty();
}

void RndTransformable::RecalcWorldXfm() {
  mDirty = false;
  mWorldXfm = ComposeWithParent();
  if (HasDynamicConstraint()) {
    ApplyDynamicConstraint();
    mDirty = true;
  } else {
    UpdatedWorldXfm();
  }
}

Transform RndTransformable::ComposeWithParent() const {
  if (!mParent) return mLocalXfm;
  const Transform& parent = mParent->WorldXfm();
  if (mConstraint == kParentWorld) return parent;
  if (mConstraint == kLocalRotate) return {mLocalXfm.m, mLocalXfm.v * parent};
  return mLocalXfm * parent;
}

void RndTransformable::ApplyDynamicConstraint() {
  if (mConstraint == kShadowTarget) {
    mWorldXfm = Flattened(mWorldXfm, mTarget->WorldXfm(), sShadowPlane);
    return;
  }
  if (!RndCam::sCurrent) return;

  const Transform& cam = RndCam::sCurrent->WorldXfm();
  Vtn::Matrix3& rotation = mWorldXfm.m;
  const Vector3 scale = mPreserveScale ? MakeScale(rotation) : Vector3{1, 1, 1};
  const Vector3 fromCam = mWorldXfm.v - cam.v;
  switch (mConstraint) {
    case kLookAtTarget:
      mWorldXfm.LookAt(mTarget->WorldXfm().v, rotation.z);
      break;
    case kBillboardZ:
      rotation = TurnedAbout(mPreserveScale ? Normalized(rotation.z) : rotation.z, fromCam);
      break;
    case kBillboardXZ:
      rotation = MakeRotMatrix(fromCam, rotation.z);
      break;
    case kBillboardXYZ:
      rotation = MakeRotMatrix(fromCam, cam.m.z);
      break;
    case kFastBillboardXYZ:
      rotation = cam.m;
      break;
    default:
      return;
  }
  rotation = Scaled(rotation, scale);
}

bool RndTransformable::IsDynamic(Constraint constraint, const RndTransformable* target) {
  return constraint >= kBillboardZ || (constraint >= kLookAtTarget && target);
}

void RndTransformable::SetTransConstraint(Constraint constraint, RndTransformable* target,
                                          bool preserveScale) {
  if (!mChildren.empty() && IsDynamic(constraint, target)) return;
  mConstraint = constraint;
  mPreserveScale = preserveScale;
  mTarget = target;
  SetDirty();
}

void RndTransformable::SetTransParent(RndTransformable* parent, bool recalcLocal) {
  if (parent != mParent) {
    if (parent && (parent->HasDynamicConstraint() || IsAncestorOf(parent))) return;
    if (recalcLocal) KeepWorldPlacement(parent);
    if (mParent) std::erase(mParent->mChildren, this);
    mParent = parent;
    if (parent) parent->mChildren.push_back(this);
  }
  SetDirty();
}

/// An object counts as its own ancestor.
bool RndTransformable::IsAncestorOf(const RndTransformable* other) const {
  while (other && other != this) other = other->mParent;
  return other == this;
}

void RndTransformable::KeepWorldPlacement(RndTransformable* newParent) {
  const Transform oldWorld = mParent ? mParent->WorldXfm() : Transform{};
  const Transform newWorld = newParent ? newParent->WorldXfm() : Transform{};
  const Transform change = oldWorld * Inverse(newWorld);
  mLocalXfm = mLocalXfm * change;
  for (ObjRef* ref : Refs()) {
    auto* anim = dynamic_cast<RndTransAnim*>(ref->RefOwner());
    if (anim && anim->Trans() == this) TransformKeys(anim, change);
  }
}
