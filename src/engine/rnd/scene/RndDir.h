#pragma once

#include "engine/obj/MsgSource.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/scene/AnimList.h"
#include "engine/rnd/scene/DrawList.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndEnviron;

/// A scene: a directory that draws, animates and polls its objects, and from outside is itself one
/// object that does all three. An object that is added takes part from the next SyncObjects on.
class RndDir : public ObjectDir,
               public RndDrawable,
               public RndAnimatable,
               public RndTransformable,
               public RndPollable,
               public MsgSource {
 public:
  OBJ_CLASS_NAME("RndDir")

  RndDir();
  ~RndDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override { ObjectDir::Load(in); }
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Highlight() override { RndDrawable::Highlight(); }
  /// The sinks of the subdirectories get the message too.
  void Export(DataArray* msg, bool toOwner = true) override;

  void SyncObjects() override;
  /// From now on its holder looks after its objects.
  void SetSubDir() override;

  /// A hidden scene polls nothing, though it is still entered and left.
  void Poll() override;
  void Enter() override;
  void Exit() override;
  void ListPollChildren(std::vector<RndPollable*>& children) const override;
  /// Polls an object from elsewhere after the scene's own.
  void AddCustomPoll(RndPollable* pollable);

  /// A hidden scene keeps the frame that it has.
  void SetFrame(float frame, float blend) override;
  float EndFrame() override { return mAnims.EndFrame(); }
  void ListAnimChildren(std::vector<RndAnimatable*>& children) const override;

  void DrawShowing() override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;
  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  /// A scene inside another is hit as a whole.
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override { return mDraws.CollidePlane(plane); }
  void CollideList(const Segment& segment, std::vector<Collision>& hits) override;

  RndEnviron* Env() const { return mEnv; }
  void SetEnv(RndEnviron* env);

  // What the scene looks after itself, which is all that no other of its objects does.

  const DrawList& Draws() const { return mDraws; }
  const AnimList& Anims() const { return mAnims; }
  const ChildList<RndPollable>& Polls() const { return mPolls; }

 protected:
  void RemovingObject(Vtn::Object* object) override;

  // For a scene that takes some of its objects in hand after SyncObjects.
  DrawList& EditDraws() { return mDraws; }
  ChildList<RndPollable>& EditPolls() { return mPolls; }

 private:
  void ClearLists();
  void SyncPreClearDraws();
  DataArrayPtr SupportedEvents();

  DrawList mDraws;
  AnimList mAnims;
  ChildList<RndPollable> mPolls;
  ChildList<RndPollable> mCustomPolls;
  ObjPtr<RndEnviron> mEnv{this};
  Symbol mTestEvent;
  int mLoadRev = 0;
};
