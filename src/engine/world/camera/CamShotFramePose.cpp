#include <algorithm>

#include "engine/math/Interpolator.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/DOFProc.h"

namespace {

/// Targets this near to where they belong on the screen, squared, are there.
constexpr float kOnTargetSquared = 1e-10f;

/// Interp that is exact at both ends, so that a held keyframe gives its very pose.
template <class T>
T Mix(const T& from, const T& to, float t) {
  if (t == 0) return from;
  return t == 1 ? to : Interp(from, to, t);
}

/// The blend of two values, or the only one that there is.
template <class T>
std::optional<T> Mix(const std::optional<T>& from, const std::optional<T>& to, float t) {
  if (from && to) return Mix(*from, *to, t);
  return from ? from : to;
}

ShakeSettings Mix(const ShakeSettings& from, const ShakeSettings& to, float t) {
  return {Mix(from.frequency, to.frequency, t), Mix(from.amplitude, to.amplitude, t),
          Mix(from.maxAngles, to.maxAngles, t)};
}

/// Slides the camera so that what lies straight ahead, at that distance, appears at the offset.
void ShiftToScreenOffset(Transform& pose, const Vector2& offset, float distance,
                         const RndCam& cam) {
  if (offset == Vector2{}) return;
  const Vtn::Matrix3& projection = cam.LocalProjection().m;
  pose.v = Vector3{-offset.x * distance / projection.x.x, 0, offset.y * distance / projection.z.y} *
           pose;
}

}  // namespace

void CamShotFrame::Interp(CamShotFrame& to, float t, float blend, RndCam& cam) {
  CamShot& shot = Shot();
  const CamShot::Settings& settings = shot.mSettings;
  if (mBlendEase != 0) t = ATanInterpolator(0, 1, 0, 1, mBlendEase).Eval(t);
  const float fov = Mix(cam.YFov(), Mix(mFov, to.mFov, t), blend);
  cam.SetFrustum(settings.nearPlane, settings.farPlane, fov);

  // Keyframes that share their targets are aimed after blending, which keeps those in view.
  const bool sameTargets = SameTargets(to);
  const Transform start = BuildTransform(cam, !sameTargets);
  Transform pose = Mix(start, to.BuildTransform(cam, !sameTargets), t);
  if (sameTargets && HasTargets()) AimAtSharedTargets(to, t, cam, pose);

  cam.SetFrustum(settings.nearPlane, settings.farPlane, fov + Mix(mZoomFov, to.mZoomFov, t));
  SetDepthOfField(to, t, cam, pose.v);

  CameraShake& shake = shot.mPlayback.shake;
  shake.Poll(Mix(mShake, to.mShake, t));
  cam.SetLocalXfm(shake.Shaken(Mix(cam.WorldXfm(), pose, blend)));
}

Transform CamShotFrame::BuildTransform(const RndCam& cam, bool aim) {
  const float follow = FollowTargets(cam);
  Transform pose = Shot().mPath ? Shot().PlacementOnPath() : mPlacement;
  RideOnParent(pose, follow);
  ClampHeight(pose);
  if (aim) {
    if (HasTargets()) pose.LookAt(mAimPoint, pose.m.z);
    ShiftToScreenOffset(pose, mScreenOffset, Distance(pose.v, mAimPoint), cam);
  }
  return pose;
}

/// The further the targets are from where they belong on the screen, the faster the aim follows.
float CamShotFrame::FollowTargets(const RndCam& cam) {
  const Vector3 goal = GetCurrentTargetPosition().value_or(Vector3{});
  Vector2 at;
  cam.WorldToScreen(goal, at);
  const Vector2 error = at - Vector2{1 + mScreenOffset.x, 1 - mScreenOffset.y} * 0.5f;
  const float miss = LengthSquared(error) < kOnTargetSquared ? 0 : std::min(1.0f, Length(error));

  const float filter = Shot().mSettings.filter;
  const float follow = filter == 0 ? 1 : filter * miss;
  mAimPoint = Mix(mAimPoint, goal, follow);
  return follow;
}

void CamShotFrame::RideOnParent(Transform& pose, float follow) {
  RndTransformable* parent = mParent.Resolve();
  if (!parent) return;
  mParentXfm = Mix(mParentXfm, parent->WorldXfm(), follow);
  if (mUseParentRotation) {
    pose = pose * mParentXfm;
  } else {
    pose.v += mParentXfm.v;
  }
}

void CamShotFrame::ClampHeight(Transform& pose) const {
  const float height = Shot().mSettings.clampHeight;
  if (height <= 0 || mTargets.size() != 1) return;
  if (const std::optional<Vector3> target = GetCurrentTargetPosition()) {
    pose.v.z = std::max(pose.v.z, target->z + height);
  }
}

void CamShotFrame::AimAtSharedTargets(const CamShotFrame& to, float t, const RndCam& cam,
                                      Transform& pose) const {
  pose.m = Mix(MakeRotMatrix(mAimPoint - pose.v, pose.m.z),
               MakeRotMatrix(to.mAimPoint - pose.v, pose.m.z), t);
  const float distance = Mix(Distance(mAimPoint, pose.v), Distance(to.mAimPoint, pose.v), t);
  ShiftToScreenOffset(pose, Mix(mScreenOffset, to.mScreenOffset, t), distance, cam);
}

std::optional<float> CamShotFrame::FocusDistance(const Vector3& eye) const {
  if (RndTransformable* focus = mFocalTarget.Resolve()) return Distance(focus->WorldXfm().v, eye);
  if (HasTargets()) return Distance(mAimPoint, eye);
  return std::nullopt;
}

void CamShotFrame::SetDepthOfField(const CamShotFrame& to, float t, RndCam& cam,
                                   const Vector3& eye) const {
  const std::optional<float> distance = Shot().mSettings.useDepthOfField
                                            ? Mix(FocusDistance(eye), to.FocusDistance(eye), t)
                                            : std::nullopt;
  if (!distance) return DOFProc::UnSetDepthOfField();
  const auto mix = [&](float Focus::*value) { return Mix(mFocus.*value, to.mFocus.*value, t); };
  DOFProc::SetDepthOfField(&cam, *distance * (1 + mix(&Focus::multiplier)), mix(&Focus::blurDepth),
                           mix(&Focus::maxBlur), mix(&Focus::minBlur));
}

void CamShotFrame::Capture(RndCam& cam, bool isFirst) {
  mPlacement = cam.WorldXfm();
  mFov = cam.YFov();
  mScreenOffset = {};
  if (const std::optional<Vector3> target = GetCurrentTargetPosition()) {
    Vector2 at;
    cam.WorldToScreen(*target, at);
    mScreenOffset = {2 * at.x - 1, 1 - 2 * at.y};
    // Stand where the targets lie straight ahead; the screen offset slides the camera back.
    const Vector3 toTarget = *target - mPlacement.v;
    mPlacement.v += toTarget - mPlacement.m.y * Dot(toTarget, mPlacement.m.y);
  }
  if (RndTransformable* parent = mParent.Resolve()) {
    const Transform& world = parent->WorldXfm();
    mPlacement =
        mPlacement * FastInverse(Transform{mUseParentRotation ? world.m : Vtn::Matrix3{}, world.v});
  }
  if (const RndTransAnim* path = Shot().mPath; path && isFirst) {
    Transform start;
    path->MakeTransform(0, start, true, 1);
    mPlacement.v -= start.v;
    if (!HasTargets()) mPlacement.m = {};
  }
}
