#pragma once

#include <optional>

#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"

class CamShot;
class RndCam;
class RndTransformable;

/// What a camera looks at or rides on: an object, or a named part of a scene such as a character.
struct ShotTarget {
  explicit ShotTarget(Vtn::Object* owner) : entity(owner) {}

  /// Null when the entity or its part is not there.
  RndTransformable* Resolve() const;
  RndTransformable* GetPart() const { return part.Null() ? nullptr : Resolve(); }
  void SetPart(RndTransformable* object);
  bool operator==(const ShotTarget& other) const {
    return entity.Target() == other.entity.Target() && part == other.part;
  }

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// Returns false when the record names an object that the owner's directory lacks.
  bool Load(BinStream& in);

  ObjPtr<RndTransformable> entity;
  Symbol part;
};

/// How much a hand-held camera wobbles.
struct ShakeSettings {
  float frequency = 0;  ///< The chance of a new impulse in a frame.
  float amplitude = 0;
  Vector2 maxAngles;  ///< Degrees of pitch and of heading.
};

/// A keyframe of a camera shot, which owns it: where the camera is, what it looks at, and how long
/// it holds before it blends into the next.
class CamShotFrame {
 public:
  /// The owner is the shot.
  explicit CamShotFrame(Vtn::Object* owner);

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// `rev` is that of the shot's record. Returns whether all that it names was found.
  bool Load(BinStream& in, int rev);

  // In frames of the shot.
  float StartFrame() const { return mStartFrame; }
  void SetStartFrame(float frame) { mStartFrame = frame; }
  float Duration() const { return mDuration; }
  float Blend() const { return mBlend; }

  /// In the world, or relative to the parent or the shot's path.
  const Transform& Placement() const { return mPlacement; }
  void SetShake(const ShakeSettings& shake) { mShake = shake; }

  /// Whether any of them resolves.
  bool HasTargets() const { return GetCurrentTargetPosition().has_value(); }
  /// In any order.
  bool SameTargets(const CamShotFrame& other) const;
  /// Restarts the smoothing from where the targets and the parent are now.
  void UpdateTarget();

  /// Poses `cam` a fraction `t` of the way to `to`, with the weight `blend` against its present
  /// pose.
  void Interp(CamShotFrame& to, float t, float blend, RndCam& cam);
  /// Takes the camera's placement and field of view.
  void Capture(RndCam& cam, bool isFirst);

 private:
  struct Focus {
    float blurDepth = 0.5f;
    float maxBlur = 0.5f;
    float minBlur = 0;
    float multiplier = 0;  ///< The focal distance is multiplied by 1 plus this.
  };

  CamShot& Shot() const;
  /// The mean of the targets that resolve.
  std::optional<Vector3> GetCurrentTargetPosition() const;
  void LoadFocus(BinStream& in, int rev);
  /// A property that changes what the keyframe is relative to, while the picture stays still.
  template <auto kMember>
  bool SyncKeepingView(DataNode& value, DataArray* path, int index, PropOp op);

  Transform BuildTransform(const RndCam& cam, bool aim);
  /// Moves the aim point toward the targets, and returns the fraction by which it did.
  float FollowTargets(const RndCam& cam);
  void RideOnParent(Transform& pose, float follow);
  void ClampHeight(Transform& pose) const;
  void AimAtSharedTargets(const CamShotFrame& to, float t, const RndCam& cam,
                          Transform& pose) const;
  std::optional<float> FocusDistance(const Vector3& eye) const;
  void SetDepthOfField(const CamShotFrame& to, float t, RndCam& cam, const Vector3& eye) const;

  float mStartFrame = -1;
  float mDuration = 0;
  float mBlend = 0;
  float mBlendEase = 0;

  float mFov = 1.2217305f;  ///< Radians: 70 degrees.
  float mZoomFov = 0;       ///< Added after blending.
  Transform mPlacement{{{}, {}, {}}, {}};
  Vector2 mScreenOffset;  ///< Where the targets appear: from -1 to 1, rightward and upward.
  ShakeSettings mShake;
  Focus mFocus;

  ObjVector<ShotTarget> mTargets;
  ShotTarget mFocalTarget;
  ShotTarget mParent;
  bool mUseParentRotation = false;

  // Smoothed, so that the camera lags behind what moves.
  Vector3 mAimPoint;
  Transform mParentXfm;
};
