#pragma once

#include <vector>

#include "engine/rnd/scene/RndDir.h"

class CharDriver;
class CharServoBone;
class RndGroup;
class Waypoint;

/// A scene with a skeleton. Its drivers mix clips into its servos, which pose the bones, and its
/// other parts then correct the pose; it polls them all in the order in which they depend on one
/// another. It stands on its origin and faces +y.
class Character : public RndDir {
 public:
  OBJ_CLASS_NAME("Character")

  enum PollState : int { kCharCreated, kCharSyncObject, kCharEntered, kCharPolled, kCharExited };

  /// A level of detail. Of all levels' groups only one is drawn.
  struct Lod {
    explicit Lod(Vtn::Object* owner);

    ObjPtr<RndGroup> group;
    /// The level serves while the character's sphere is at least this much of the screen high.
    float screenSize = 0;
  };

  Character();
  ~Character() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void SyncObjects() override;

  void Enter() override;
  void Poll() override;
  void Exit() override;
  PollState GetPollState() const { return mPollState; }

  void DrawShowing() override;
  /// Draws the shadow group, flattened onto the plane along the light's y axis.
  void DrawShadow(const Transform& light, const Plane& plane);

  /// The driver named "main.drv", or null.
  CharDriver* Driver() const { return mDriver; }
  /// The servo that the main driver writes, or null.
  CharServoBone* BoneServo() const;
  /// Stands at the waypoint, and stays within its limits until the next Enter.
  void Teleport(Waypoint* waypoint);

  /// The finest first.
  const ObjVector<Lod>& Lods() const { return mLods; }
  /// No finer level than this is drawn; -1 allows all.
  void SetMinLod(int lod) { mMinLod = lod; }
  int MinLod() const { return mMinLod; }
  /// What DrawShadow draws and DrawShowing does not. May be null.
  RndGroup* Shadow() const { return mShadow; }
  void SetShadow(RndGroup* shadow);

  // The passes that it takes part in.

  bool SelfShadow() const { return mSelfShadow; }
  void SetSelfShadow(bool on) { mSelfShadow = on; }
  void SetSpotCutout(bool on) { mSpotCutout = on; }
  void SetFloorShadow(bool on) { mFloorShadow = on; }

 protected:
  void AddedObject(Vtn::Object* object) override;
  void RemovingObject(Vtn::Object* object) override;

 private:
  struct Placement {
    RndTransformable* trans = nullptr;
    Transform world;
  };

  RndGroup* ChooseLod();
  /// Notes where the transform and all below it stand, parents first.
  void RecordPose(RndTransformable& trans);

  ObjVector<Lod> mLods{this};
  int mMinLod = -1;
  ObjPtr<RndGroup> mShadow{this};
  bool mSelfShadow = false;
  bool mSpotCutout = false;
  bool mFloorShadow = true;

  ObjPtr<CharDriver> mDriver{this};
  PollState mPollState = kCharCreated;
  std::vector<Placement> mPose;  ///< DrawShadow's, kept for its capacity.
};
