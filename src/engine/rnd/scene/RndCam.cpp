#include "engine/rnd/scene/RndCam.h"

#include <cmath>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

constexpr float kMaxFarOverNear = 1000;

/// Records before revision 12 hold the angle across a picture of this shape.
constexpr float kOldYRatio = 0.75f;

}  // namespace

RndCam::RndCam() { UpdateLocal(); }

RndCam::~RndCam() {
  if (sCurrent == this) sCurrent = nullptr;
}

DataNode RndCam::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndCam> kMessages{
      {"set_frustum", &RndCam::OnSetFrustum},
      {"set_z_range", &RndCam::SetZRange},
      {"far_plane", &RndCam::mFarPlane},
      {"set_screen_rect",
       [](RndCam& self, float x, float y, float w, float h) {
         self.SetScreenRect({x, y, w, h});
       }},
  };
  return kMessages.Dispatch<RndTransformable, Vtn::Object>(*this, msg, warn);
}

/// {cam set_frustum (near_plane distance) (far_plane distance) (y_fov degrees)}, each optional
void RndCam::OnSetFrustum(DataArray* msg) {
  const float nearPlane = msg->FindOr("near_plane", mNearPlane);
  const float farPlane = msg->FindOr("far_plane", mFarPlane);
  float degrees = 0;
  const float yFov = msg->FindData("y_fov", degrees, false) ? degrees * kRadiansPerDegree : mYFov;
  SetFrustum(nearPlane, farPlane, yFov);
}

bool RndCam::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndCam> kProperties{
      {"near_plane", &RndCam::mNearPlane,
       [](RndCam& self, float plane) { self.SetFrustum(plane, self.mFarPlane, self.mYFov); }},
      {"far_plane", &RndCam::mFarPlane,
       [](RndCam& self, float plane) { self.SetFrustum(self.mNearPlane, plane, self.mYFov); }},
      {"y_fov", [](RndCam& self) { return self.mYFov * kDegreesPerRadian; },
       [](RndCam& self, float degrees) {
         self.SetFrustum(self.mNearPlane, self.mFarPlane, degrees * kRadiansPerDegree);
       }},
      {"z_range", &RndCam::mZRange},
      {"screen_rect", &RndCam::mScreenRect, &RndCam::UpdateLocal},
  };
  return kProperties.Sync<RndTransformable>(*this, value, path, index, op);
}

void RndCam::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const RndCam*>(from);
  if (source && type != kCopyMerge) {
    mNearPlane = source->mNearPlane;
    mFarPlane = source->mFarPlane;
    mYFov = source->mYFov;
    mScreenRect = source->mScreenRect;
    mZRange = source->mZRange;
    mTargetTex = source->mTargetTex;
  }
  UpdateLocal();
}

void RndCam::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 11) Vtn::Object::Load(in);
  RndTransformable::Load(in);
  in >> mNearPlane >> mFarPlane >> mYFov >> mScreenRect;
  if (rev < 12) mYFov = ConvertFov(mYFov, kOldYRatio);
  if (rev >= 4) in >> mZRange;
  if (rev >= 5) in >> mTargetTex;
  UpdateLocal();
}

void RndCam::Select() {
  if (sCurrent && sCurrent != this && sCurrent->mTargetTex) {
    sCurrent->mTargetTex->FinishDrawTarget();
  }
  if (Dirty()) RecalcWorldXfm();
  sCurrent = this;
}

void RndCam::SetFrustum(float nearPlane, float farPlane, float yFov) {
  if (farPlane > kMaxFarOverNear * nearPlane) {
    if (farPlane == mFarPlane) {
      nearPlane = farPlane / kMaxFarOverNear;
    } else {
      farPlane = kMaxFarOverNear * nearPlane;
    }
  }
  mNearPlane = nearPlane;
  mFarPlane = farPlane;
  mYFov = yFov;
  UpdateLocal();
}

void RndCam::SetScreenRect(const Vtn::Rect& rect) {
  mScreenRect = rect;
  UpdateLocal();
}

void RndCam::SetTargetTex(RndTex* tex) {
  if (sCurrent == this && mTargetTex) mTargetTex->FinishDrawTarget();
  mTargetTex = tex;
  UpdateLocal();
}

float RndCam::YRatio() const {
  const float targetRatio = mTargetTex
                                ? static_cast<float>(mTargetTex->Height()) / mTargetTex->Width()
                                : TheRnd->YRatio();
  return mScreenRect.h / mScreenRect.w * targetRatio;
}

void RndCam::UpdateLocal() {
  const float ratio = YRatio();
  mLocalFrustum.Set(mNearPlane, mFarPlane, mYFov, ratio);
  if (mYFov == 0) {
    mLocalProjection.m = {{1, 0, 0}, {0, 0, 0}, {0, -1 / ratio, 0}};
  } else {
    const float slope = std::tan(0.5f * mYFov);
    mLocalProjection.m = {{ratio / slope, 0, 0}, {0, 0, 1}, {0, -1 / slope, 0}};
  }
  UpdatedWorldXfm();
}

void RndCam::UpdatedWorldXfm() {
  const Transform& world = WorldXfm();
  mInverseWorldXfm = Inverse(world);
  mWorldFrustum = mLocalFrustum * world;
  mWorldProjection = mInverseWorldXfm * mLocalProjection;
}

float RndCam::WorldToScreen(const Vector3& world, Vector2& screen) const {
  const Vector3 projected = world * mWorldProjection;
  Vector2 centered{projected.x, projected.y};
  if (projected.z != 0) centered /= projected.z;
  const Vector2 inRect = (centered + Vector2{1, 1}) * 0.5f;
  screen = {inRect.x * mScreenRect.w + mScreenRect.x, inRect.y * mScreenRect.h + mScreenRect.y};
  return projected.z;
}
