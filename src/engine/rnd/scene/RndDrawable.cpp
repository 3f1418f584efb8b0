#include "engine/rnd/scene/RndDrawable.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/DebugShapes.h"
#include "engine/rnd/scene/RndCam.h"

namespace {

constexpr Vtn::Color kHighlightColor{1, 1, 0, 1};
constexpr int kHighlightSteps = 8;

bool IsOutOfView(const Sphere& sphere) {
  return RndCam::sCurrent && sphere > RndCam::sCurrent->WorldFrustum();
}

}  // namespace

DataNode RndDrawable::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndDrawable> kMessages{
      {"set_showing", &RndDrawable::SetShowing},
      {"showing", &RndDrawable::mShowing},
      {"zero_sphere", [](RndDrawable& self) { self.mSphere = {}; }},
      {"update_sphere", &RndDrawable::UpdateSphere},
      {"get_sphere", &RndDrawable::OnGetSphere},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

/// {object get_sphere $x $y $z $radius}
void RndDrawable::OnGetSphere(DataArray* msg) const {
  int argument = Message::kFirstArg;
  for (float part : {mSphere.center.x, mSphere.center.y, mSphere.center.z, mSphere.radius}) {
    msg->Var(argument++) = part;
  }
}

bool RndDrawable::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndDrawable> kProperties{
      {"draw_order", &RndDrawable::mDrawOrder},
      {"showing", &RndDrawable::mShowing},
      {"sphere", &RndDrawable::mSphere},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void RndDrawable::Copy(const Vtn::Object* from, CopyType type) {
  const auto* source = dynamic_cast<const RndDrawable*>(from);
  if (!source) return;
  if (type != kCopyMerge) {
    mShowing = source->mShowing;
    mDrawOrder = source->mDrawOrder;
    mSphere = source->mSphere;
  } else if (mSphere.radius != 0 && source->mSphere.radius != 0) {
    mSphere = source->mSphere;
  }
}

void RndDrawable::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  const bool showing = in.Get<bool>();
  if (rev >= 1) in >> mSphere;
  const float drawOrder = rev >= 3 ? in.Get<float>() : mDrawOrder;
  if (gLoadingProxyFromDisk) return;
  mShowing = showing;
  mDrawOrder = drawOrder;
}

void RndDrawable::Draw() {
  if (!mShowing) return;
  Sphere sphere;
  if (MakeWorldSphere(sphere, false) && IsOutOfView(sphere)) return;
  DrawShowing();
}

void RndDrawable::Highlight() {
  if (!mShowing || sHighlightStyle == kHighlightNone) return;
  Sphere sphere;
  if (!MakeWorldSphere(sphere, false) || IsOutOfView(sphere)) return;
  UtilDrawSphere(sphere.center, sphere.radius, kHighlightColor, kHighlightSteps);
}

bool RndDrawable::CollideSphere(const Segment& segment) {
  if (!mShowing) return false;
  Sphere sphere;
  return !MakeWorldSphere(sphere, false) || Intersect(segment, sphere);
}

RndDrawable* RndDrawable::Collide(const Segment& segment, float& distance, Plane& plane) {
  return CollideSphere(segment) ? CollideShowing(segment, distance, plane) : nullptr;
}

int RndDrawable::CollidePlane(const Plane& plane) {
  Sphere sphere;
  if (!mShowing || !MakeWorldSphere(sphere, false)) return kBehindPlane;
  const float distance = plane.Dot(sphere.center);
  if (distance >= sphere.radius) return kInFrontOfPlane;
  return distance < -sphere.radius ? kBehindPlane : kAcrossPlane;
}

void RndDrawable::CollideList(const Segment& segment, std::vector<Collision>& hits) {
  Collision hit;
  hit.object = Collide(segment, hit.distance, hit.plane);
  if (hit.object) hits.push_back(hit);
}
