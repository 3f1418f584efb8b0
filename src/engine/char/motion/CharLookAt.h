#pragma once

#include <optional>

#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"
#include "engine/math/Geometry.h"
#include "engine/rnd/scene/RndHighlightable.h"

class RndTransformable;

/// Turns a bone, the pivot, so that a y axis points at a target. The limits hold in the frame of
/// the pivot's parent, where pitch leans toward x and yaw toward z. Lives in a character's scene.
class CharLookAt : public RndHighlightable, public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharLookAt")

  /// No limit goes beyond this many degrees.
  static constexpr float kMaxAng = 80;

  CharLookAt() { SyncLimits(); }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Highlight() override {}

  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// What looks: the pivot, unless something that it carries has been named.
  RndTransformable* Source() const { return mSource ? mSource : mPivot; }
  RndTransformable* Dest() const { return mDest; }

  void SetMinYaw(float degrees) { SetLimit(mMinYaw, degrees); }
  void SetMaxYaw(float degrees) { SetLimit(mMaxYaw, degrees); }
  void SetMinPitch(float degrees) { SetLimit(mMinPitch, degrees); }
  void SetMaxPitch(float degrees) { SetLimit(mMaxPitch, degrees); }

 private:
  void SetLimit(float& limit, float degrees);
  void SyncLimits();
  void UpdateYawWeight(const Vector3& toDest, float seconds);
  /// Where the pivot's y axis must point in the world.
  Vector3 WantedDirection(const Vector3& toDest);
  void TurnPivot(const Vector3& direction, float weight);

  ObjPtr<RndTransformable> mSource{this};
  ObjPtr<RndTransformable> mPivot{this};
  ObjPtr<RndTransformable> mDest{this};
  float mHalfTime = 0;  ///< Seconds; 0 does not smooth.
  bool mAllowRoll = true;
  bool mShowRange = false;

  float mMinYaw = -kMaxAng;
  float mMaxYaw = kMaxAng;
  float mMinPitch = -kMaxAng;
  float mMaxPitch = kMaxAng;
  Box mLimits;  ///< The same, as bounds of a direction.

  // The look fades out as the target moves aside between these degrees, unless the first is
  // negative.
  float mMinWeightYaw = -1;
  float mMaxWeightYaw = -1;
  float mWeightYawSpeed = 10000;  ///< How fast it may come back, per second.
  float mYawWeight = 1;

  std::optional<Vector3> mLastDirection;
};
