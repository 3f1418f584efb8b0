// How a spotlight turns, and where that puts its parts.

#include <limits>

#include "engine/obj/ObjectDir.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/world/lighting/Spotlight.h"

RndTransformable* FindSubpart(RndTransformable* target, Symbol subpart) {
  auto* dir = subpart.Null() ? nullptr : dynamic_cast<ObjectDir*>(target);
  return dir ? dir->Find<RndTransformable>(subpart.View(), false) : nullptr;
}

void Spotlight::SetTarget(RndTransformable* target, Symbol subpart) {
  mSettings.target = target;
  mSettings.subpart = subpart;
}

RndTransformable* Spotlight::GetSubpart() const { return FindSubpart(Target(), Subpart()); }

void Spotlight::SetSubpart(RndTransformable* subpart) {
  mSettings.subpart = subpart ? Symbol(subpart->Name()) : Symbol();
  UpdateBounds();
}

RndTransformable* Spotlight::ResolveTarget() const {
  if (!mAims) return nullptr;
  RndTransformable* subpart = GetSubpart();
  return subpart ? subpart : Target();
}

Vtn::Matrix3 Spotlight::CalculateDirection(RndTransformable* aim) {
  const Vector3 toward = aim->WorldXfm().v - WorldXfm().v;
  return MakeRotMatrix(toward, Normalized(Cross(toward, kAxisX)));
}

void Spotlight::SetPresetOrientation(const Vtn::Quat& orientation) {
  mPresetOrientation = orientation;
  mPresetOrientationPending = true;
}

void Spotlight::Poll() {
  if (!Showing() || mIntensity == 0) return;
  if (std::exchange(mPresetOrientationPending, false)) {
    return TurnTo(MakeRotMatrix(mPresetOrientation));
  }
  RndTransformable* aim = ResolveTarget();
  if (aim && (mFirstAim || aim->WorldXfm().v != mLastTargetPosition)) return AimAt(*aim);
  // A spotlight that nothing else turns may be animated as any other object is.
  if (!aim && !AnimatePositionFromPreset() && !DoFloorSpot()) return UpdateTransforms();

  CheckFloorSpotTransform();
  mOrientation = WorldXfm().m;
  UpdateSlaves();
}

void Spotlight::AimAt(RndTransformable& aim) {
  mLastTargetPosition = aim.WorldXfm().v;
  const Vtn::Matrix3 goal = CalculateDirection(&aim);
  const bool snaps = std::exchange(mFirstAim, false) || mSettings.dampingConstant == 1;
  const float share = mSettings.dampingConstant * TheTaskMgr->DeltaSeconds();
  TurnTo(snaps ? goal : Interp(mOrientation, goal, share));
}

void Spotlight::TurnTo(const Vtn::Matrix3& rotation) {
  mOrientation = rotation;
  SetLocalRot(rotation);
  UpdateTransforms();
}

void Spotlight::UpdateBounds() {
  UpdateTransforms();
  UpdateSphere();
}

void Spotlight::UpdateTransforms() {
  const Transform world = WorldXfm();
  mLightCanXfm = {world.m, world.v + mSettings.lightCanOffset * world.m.y};
  if (mSettings.lensMat) {
    const float size = mSettings.lensSize;
    const Vtn::Matrix3 acrossBeam{kAxisX * -size, kAxisZ * size, kAxisY * size};
    mLensXfm = {acrossBeam * world.m, world.v + mSettings.lensOffset * world.m.y};
  }
  if (mBeamMesh) PlaceBeam();
  if (mFlare->Mat()) mFlare->SetLocalXfm({.v = kAxisY * mSettings.flareOffset});
  UpdateFloorSpotTransform(world);
  UpdateSlaves();
}

void Spotlight::PlaceBeam() {
  constexpr Vtn::Matrix3 kStripAlongY{kAxisX, kAxisZ, -kAxisY};
  const Vector2 angles = mBeam.angleOffset * kRadiansPerDegree;
  const Vtn::Matrix3 tilt = MakeRotMatrix(Vector3{angles.x, 0, angles.y}, true);
  mBeamMesh->SetLocalXfm({mBeam.isCone ? tilt : kStripAlongY * tilt, kAxisY * mBeam.offset});
}

RndTransformable* Spotlight::FloorTarget() const {
  return mSettings.spotTarget ? mSettings.spotTarget.Get() : Target();
}

bool Spotlight::DoFloorSpot() const {
  return mSettings.spotMat && FloorTarget() && FloorTarget()->WorldXfm().m.y.z != 0;
}

void Spotlight::CheckFloorSpotTransform() {
  if (DoFloorSpot() && FloorTarget()->WorldXfm().v.z != mFloorHeight) {
    UpdateFloorSpotTransform(WorldXfm());
  }
}

/// The spot lies where the beam meets the floor, and is longer the flatter the beam falls.
void Spotlight::UpdateFloorSpotTransform(const Transform& world) {
  constexpr float kVertical = 1 - std::numeric_limits<float>::epsilon();
  mFloorSpotXfm = {};
  if (!DoFloorSpot()) return;
  mFloorHeight = FloorTarget()->WorldXfm().v.z;
  const Vector3& axis = world.m.y;
  if (axis.z == 0) return;

  const float fall = std::abs(axis.z);
  const Vtn::Matrix3 heading =
      fall < kVertical ? MakeRotMatrix(Vector3{axis.x, axis.y, 0}, kAxisZ) : Vtn::Matrix3{};
  const float distance = (mFloorHeight + mSettings.spotHeight - world.v.z) / axis.z;
  mFloorSpotXfm = {Scaled(heading, {mSettings.spotScale, mSettings.spotScale / fall, 1}),
                   world.v + distance * axis};
}

void Spotlight::UpdateSlaves() {
  for (RndLight* slave : mSettings.slaves) {
    if (!slave) continue;
    RndTransformable* parent = slave->TransParent();
    slave->SetLocalXfm(parent ? WorldXfm() * Inverse(parent->WorldXfm()) : WorldXfm());
    slave->SetShadowCasters(&mBeam.cutouts);
    slave->SetShowing(Showing());
  }
}

void Spotlight::CloseSlaves() {
  for (RndLight* slave : mSettings.slaves) {
    if (slave) slave->SetShadowCasters(nullptr);
  }
}
