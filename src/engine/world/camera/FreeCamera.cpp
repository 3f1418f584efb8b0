#include "engine/world/camera/FreeCamera.h"

#include <algorithm>
#include <cmath>

#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/world/camera/DOFProc.h"
#include "engine/world/venue/WorldDir.h"

namespace {

constexpr int kNumStates = 5;

// With the stick at its end.
constexpr float kRadiansPerMs = 0.001f;
constexpr float kUnitsPerMs = 0.2f;
constexpr float kSidewaysShare = 0.5f;
constexpr float kCreepShare = 0.1f;
constexpr float kZoomRadiansPerPoll = 0.001f;

// Held down, each changes what another control does.
constexpr JoypadButton kCreepButton = kPadL2;
constexpr JoypadButton kClimbButton = kPadOrange;
constexpr JoypadButton kRollButton = kPadGreen;

RndCam* VenueCam() { return TheWorld ? TheWorld->Cam() : nullptr; }

// These give fine control near the middle of a stick.
float Squared(float axis) { return axis * std::abs(axis); }
float Cubed(float axis) { return axis * axis * axis; }

float Direction(const JoypadData& pad, JoypadButton more, JoypadButton less) {
  return pad.IsHeld(more) ? 1.0f : pad.IsHeld(less) ? -1.0f : 0.0f;
}

}  // namespace

void FreeCamera::AdvanceState() {
  if (mMode == Mode::kFrozen) {
    mMode = Mode::kOff;
  } else {
    UpdateFromCamera();
    mMode = mMode == Mode::kOff ? Mode::kFlying : Mode::kFrozen;
  }
}

void FreeCamera::NextState() { mState = (mState + 1) % kNumStates; }

void FreeCamera::SetParent(RndTransformable* parent) { mParent = parent; }

void FreeCamera::UpdateFromCamera() {
  RndCam* cam = VenueCam();
  if (!cam) return;
  mFov = cam->YFov();
  mXfm = cam->WorldXfm();
  mAngles = MakeEuler(mXfm.m);
  mParent = nullptr;
  mFocalPlane = DOFProc::Params()->FocalPlane();
}

void FreeCamera::Poll() {
  RndCam* cam = VenueCam();
  if (!IsActive() || !cam) return;
  const JoypadData* held = JoypadGetData(mUserNum);
  const JoypadData pad = held ? *held : JoypadData();
  const float ms = mMode == Mode::kFrozen ? 0 : TheTaskMgr->DeltaUISeconds() * kMsPerSecond;
  Turn(pad, ms);
  Move(pad, ms);
  AdjustLens(pad, ms);
  ApplyTo(*cam);
}

void FreeCamera::Turn(const JoypadData& pad, float ms) {
  const float radians = kRadiansPerMs * ms;
  mAngles.z = WrapAngle(mAngles.z - radians * Squared(pad.GetAxis(kAxisLX)));
  mAngles.x = WrapAngle(mAngles.x + radians * Squared(pad.GetAxis(kAxisLY)));
  mXfm.m = MakeRotMatrix(mAngles, true);
}

void FreeCamera::Move(const JoypadData& pad, float ms) {
  const float distance = kUnitsPerMs * ms * (pad.IsHeld(kCreepButton) ? kCreepShare : 1);
  const Vector3& ahead = pad.IsHeld(kClimbButton) ? mXfm.m.z : mXfm.m.y;
  mXfm.v += mXfm.m.x * (kSidewaysShare * distance * Cubed(pad.GetAxis(kAxisRX)));
  mXfm.v -= ahead * (distance * Cubed(pad.GetAxis(kAxisRY)));
}

void FreeCamera::AdjustLens(const JoypadData& pad, float ms) {
  mFov += kZoomRadiansPerPoll * Direction(pad, kPadUp, kPadDown);
  const float leftward = Direction(pad, kPadLeft, kPadRight);
  if (pad.IsHeld(kRollButton)) {
    mAngles.y += leftward * kRadiansPerMs * ms;
  } else {
    mFocalPlane /= std::exp2(leftward * ms / kMsPerSecond);
  }
}

Transform FreeCamera::WorldPose() const {
  if (!mParent) return mXfm;
  const Transform& parent = mParent->WorldXfm();
  if (std::ranges::count(mParentDof, false) == 0) return mXfm * parent;
  Vector3 angles = MakeEuler(parent.m);
  for (int axis = 0; axis < std::ssize(mParentDof); ++axis) {
    if (!mParentDof[axis]) angles[axis] = mAngles[axis];
  }
  return mXfm * Transform{MakeRotMatrix(angles), parent.v};
}

void FreeCamera::ApplyTo(RndCam& cam) const {
  cam.SetFrustum(cam.NearPlane(), cam.FarPlane(), mFov);
  RndTransformable* mount = cam.TransParent();
  cam.SetLocalXfm(mount ? WorldPose() * Inverse(mount->WorldXfm()) : WorldPose());

  DOFProc& focus = *DOFProc::Params();
  if (focus.Enabled()) {
    focus.Set(&cam, mFocalPlane, focus.BlurDepth(), focus.MaxBlur(), focus.MinBlur());
  }
}
