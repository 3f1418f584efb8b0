#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"
#include "engine/math/Transform.h"
#include "engine/rnd/scene/RndHighlightable.h"

class CharFaceServo;
class CharLookAt;
class CharWeightSetter;
class RndTransformable;

/// Decides where a character looks: ahead of where its head is turning, at something of interest,
/// or into the camera. It moves the target that its eyes share, polls them, and has the lids
/// follow. Lives in a character's scene.
class CharEyes : public RndHighlightable, public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharEyes")

  struct EyeDesc {
    explicit EyeDesc(Vtn::Object* owner) : eye(owner), upperLid(owner), lowerLid(owner) {}
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

    ObjOwnerPtr<CharLookAt> eye;
    /// Every poll adds to the lids' pose, so a clip must pose them anew in each frame.
    ObjPtr<RndTransformable> upperLid;
    ObjPtr<RndTransformable> lowerLid;
  };

  struct Interest {
    explicit Interest(Vtn::Object* owner) : trans(owner) {}
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

    float radius = 0;  ///< It catches a line of sight that passes this near.
    ObjOwnerPtr<RndTransformable> trans;
  };

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  void Highlight() override {}

  void Enter() override;
  /// Forgets the interests.
  void Exit() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;
  void ListPollChildren(std::vector<RndPollable*>& children) const override;

  /// Of two that would catch the eyes, the earlier wins.
  void AddInterest(RndTransformable* trans, float radius);

 private:
  void LoadEyes(BinStream& in, int rev);

  // The first eye says what these two are. Either may be null.
  RndTransformable* Head() const;
  RndTransformable* Dest() const;

  /// Whether the face has just begun to open again, as after a blink.
  bool DetectPeak(float faceWeight);
  /// Whether the head is closing in on the target.
  bool TrackHead(const Transform& head);
  void NextLook(const Transform& head);
  RndTransformable* FindInterest(const Vector3& from, const Vector3& direction) const;
  void MoveDest(float cameraWeight);

  ObjVector<EyeDesc> mEyes{this};
  ObjVector<Interest> mInterests{this};
  ObjPtr<CharFaceServo> mFaceServo{this};
  ObjPtr<CharWeightSetter> mCameraWeight{this};

  Vector3 mTarget;      ///< In the world.
  float mLookTime = 0;  ///< Seconds since it was chosen.
  Vector3 mLastHeadForward;
  float mLastCosine = 1;  ///< Of the angle between the head and the target.
  float mTrend = 0;       ///< The smoothed change of that cosine in a poll.
  float mLastFaceWeight = 0;
  bool mPeakArmed = false;
};
