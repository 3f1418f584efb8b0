#pragma once

#include "engine/rnd/scene/AnimList.h"
#include "engine/rnd/scene/DrawList.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndEnviron;

/// Objects that are drawn, animated and collided together, in an order and an environment of their
/// own. It lives in a scene, which leaves the members to it; it does not own them.
class RndGroup : public RndAnimatable, public RndDrawable, public RndTransformable {
 public:
  OBJ_CLASS_NAME("Group")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  void Highlight() override { RndDrawable::Highlight(); }

  /// A hidden group keeps the frame that it has.
  void SetFrame(float frame, float blend) override;
  float EndFrame() override { return mAnims.EndFrame(); }
  void ListAnimChildren(std::vector<RndAnimatable*>& children) const override;

  void DrawShowing() override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;
  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override { return mDraws.CollidePlane(plane); }
  void CollideList(const Segment& segment, std::vector<Collision>& hits) override;

  /// An entry may be null.
  const ObjPtrList<Vtn::Object>& Objects() const { return mObjects; }
  const DrawList& Draws() const { return mDraws; }
  /// Goes in front of the member `before`, or last. Ignores null, a member and the group itself.
  void AddObject(Vtn::Object* object, Vtn::Object* before = nullptr);
  void RemoveObject(Vtn::Object* object);
  void ClearObjects();
  /// Adds the members of `other`, which may be null.
  void Merge(const RndGroup* other);
  /// Puts the drawable members last, in draw order.
  void SortDraws();

  RndEnviron* Env() const { return mEnv; }
  /// The one member to draw, or null for all.
  RndDrawable* DrawOnly() const { return mDrawOnly; }
  void SetDrawOnly(RndDrawable* member) { mDrawOnly = member; }

 private:
  /// After any change of the members.
  void Update();
  void UpdateLists();
  void Enlist(Vtn::Object* member);
  void Drop(const Vtn::Object* member);
  bool UsesLod();
  DataArrayPtr OnGetDraws() const;

  ObjPtrList<Vtn::Object> mObjects{this, kObjListOwnerControl};
  ObjPtr<RndEnviron> mEnv{this};
  ObjPtr<RndDrawable> mDrawOnly{this};
  /// Drawn in place of the members while the group is less than mLodScreenSize of the screen high.
  ObjPtr<RndDrawable> mLod{this};
  float mLodScreenSize = 0;
  AnimList mAnims;
  DrawList mDraws;
};
