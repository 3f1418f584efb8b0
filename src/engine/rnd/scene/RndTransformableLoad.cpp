// A transformable's scene record, in all its revisions.

#include "engine/obj/ObjectDir.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

using Constraint = RndTransformable::Constraint;
using enum RndTransformable::Constraint;

/// In revisions 3 to 5 the constraint is a set of flags.
constexpr int kPreserveScaleFlag = 0x80;

/// In revision 6 the codes above this are the billboards again, with their scale preserved.
constexpr int kLastUnscaledCode = 9;

Constraint FromRev1Code(int code) {
  switch (code) {
    case 3:
      return kBillboardZ;
    case 4:
      return kBillboardXZ;
    case 5:
      return kBillboardXYZ;
    default:
      return kNone;
  }
}

Constraint FromRev3Flags(int flags) {
  switch (flags & ~kPreserveScaleFlag) {
    case 0x04:
      return kBillboardZ;
    case 0x08:
      return kBillboardXZ;
    case 0x10:
      return kBillboardXYZ;
    case 0x20:
      return kFastBillboardXYZ;
    case 0x40:
      return kLocalRotate;
    default:
      return kNone;
  }
}

Constraint FromRev6Code(int code) {
  if (code > kLastUnscaledCode) return Constraint{code - (kLastUnscaledCode + 1) + kBillboardZ};
  return Constraint{code > kParentWorld ? code - 1 : code};
}

Constraint FromRev7Code(int code) {
  switch (code) {
    case 2:
      return kLookAtTarget;
    case 3:
      return kShadowTarget;
    case 4:
      return kNone;
    default:
      return Constraint{code};
  }
}

}  // namespace

void RndTransformable::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (IsPlain()) Vtn::Object::Load(in);
  const auto local = in.Get<Transform>();
  const auto world = in.Get<Transform>();
  if (!gLoadingProxyFromDisk) {
    mLocalXfm = local;
    mWorldXfm = world;
  }
  if (rev < 9) {
    ObjPtrList<RndTransformable> children(this);
    in >> children;
    for (RndTransformable* child : children) {
      if (child) child->SetTransParent(this);
    }
  }
  if (rev >= 1) LoadConstraint(in, rev);
  if (rev >= 1 && rev <= 6) in.Get<Vector3>();
  if (rev >= 2 && rev <= 4) in.Get<bool>();
  if (rev == 6 || rev == 7) {
    const auto sphere = in.Get<Sphere>();
    if (auto* drawable = dynamic_cast<RndDrawable*>(this)) drawable->SetSphere(sphere);
  }
  if (rev >= 6) LoadLinks(in, rev);
  SetDirty();
}

void RndTransformable::LoadConstraint(BinStream& in, int rev) {
  const int code = in.Get<int32_t>();
  if (rev >= 9) {
    mConstraint = Constraint{code};
  } else if (rev >= 7) {
    mConstraint = FromRev7Code(code);
  } else if (rev == 6) {
    mConstraint = FromRev6Code(code);
    mPreserveScale = code > kLastUnscaledCode;
  } else if (rev >= 3) {
    mConstraint = FromRev3Flags(code);
    mPreserveScale = (code & kPreserveScaleFlag) != 0;
  } else {
    mConstraint = FromRev1Code(code);
  }
}

void RndTransformable::LoadLinks(BinStream& in, int rev) {
  ObjPtr<RndTransformable> target(this);
  ObjPtr<RndTransformable> parent(this);
  in >> target;
  if (rev >= 7) in >> mPreserveScale >> parent;
  if (gLoadingProxyFromDisk) return;

  mTarget = target;
  if (rev >= 9) {
    SetTransParent(parent);
  } else if (rev >= 7 && parent != this) {
    SetTransParent(parent);
    mConstraint = kParentWorld;
  } else if (rev == 6 && mConstraint == kParentWorld) {
    SetTransParent(target);
  }
}
