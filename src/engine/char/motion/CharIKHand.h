#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"
#include "engine/math/Quat.h"
#include "engine/rnd/scene/RndHighlightable.h"

class RndTransformable;

/// Reaches a hand to a target, or to a mix of several, by bending its parent, the elbow, and
/// turning that one's parent, the shoulder. The arm's bones run along x, and the elbow bends about
/// z. Lives in a character's scene.
class CharIKHand : public RndHighlightable, public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharIKHand")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Highlight() override {}

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  RndTransformable* Hand() const { return mHand; }
  /// The next poll measures its arm.
  void SetHand(RndTransformable* hand);
  void MeasureLengths();

 private:
  struct Goal {
    Vector3 position;
    Vtn::Quat rotation;
    float presence = 1;  ///< Scales the weight.
  };

  void LoadTargets(BinStream& in, int rev);
  void UpdateHand();
  Goal MixTargets() const;
  /// Where the hand must be for the finger to be at the goal.
  Goal BehindFinger(const Goal& goal) const;
  /// Solves the arm for mWorldDest. Does nothing without both bones.
  void IKElbow(RndTransformable* elbow, RndTransformable* shoulder);
  void PlaceHand(const Vtn::Quat& rotation, float weight, bool armSolved);
  void ConstrainWrist(RndTransformable* elbow, RndTransformable* shoulder);

  ObjPtr<RndTransformable> mHand{this};
  ObjPtr<RndTransformable> mFinger{this};  ///< If set, this is what lands on the target.
  ObjPtrList<RndTransformable> mTargets{this};
  bool mOrientation = true;  ///< The hand also turns as the target does.
  bool mStretch = true;      ///< The hand leaves an arm that is too short.
  bool mScalable = false;    ///< The arm is measured in every poll.
  bool mMoveElbow = true;
  float mElbowSwing = 0;        ///< The most radians that the elbow rolls about the upper arm.
  bool mAlwaysIKElbow = false;  ///< The arm is solved even without weight.
  bool mConstrainWrist = false;
  float mWristRadians = 0;

  Vector3 mWorldDest;
  bool mLengthsStale = false;
  // The terms of the law of cosines, for bones of the lengths a and b.
  float mLengthFactor = 0;  ///< 1 / 2ab
  float mLengthSum = 0;     ///< aa + bb
};

/// The same for a leg. It does nothing until it has a toe.
class CharIKFoot : public CharIKHand {
 public:
  OBJ_CLASS_NAME("CharIKFoot")

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;

 private:
  ObjPtr<CharIKFoot> mOther{this};
  ObjPtr<RndTransformable> mToe{this};
};
