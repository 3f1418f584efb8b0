#pragma once

#include <vector>

#include "engine/math/Geometry.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndHighlightable.h"

/// The mix-in of everything that has a place in the world, and on its own a bare joint of a scene.
/// A change only marks the object and its descendants dirty; a world transform is worked out when
/// somebody asks for it. A parent does not own its children.
class RndTransformable : public virtual RndHighlightable {
 public:
  OBJ_CLASS_NAME("Trans")

  /// How the world transform comes about. Scene records and scripts use these numbers.
  enum Constraint : int {
    kNone = 0,
    kLocalRotate = 1,  ///< Follows the parent's position and not its rotation.
    kParentWorld = 2,  ///< Sits exactly on the parent.
    kLookAtTarget = 3,
    kShadowTarget = 4,      ///< Flattened along the target's y axis onto sShadowPlane.
    kBillboardZ = 5,        ///< Faces away from the camera, turning about its own z only.
    kBillboardXZ = 6,       ///< Faces away from the camera, with its own z as up.
    kBillboardXYZ = 7,      ///< Faces away from the camera, with the camera's z as up.
    kFastBillboardXYZ = 8,  ///< Takes the camera's rotation.
  };

  static inline Plane sShadowPlane;

  /// Registers the class and reads the shadow plane from the configuration.
  static void Init();

  RndTransformable();
  ~RndTransformable() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  void Highlight() override;

  // Relative to the parent

  const Transform& LocalXfm() const { return mLocalXfm; }
  /// For changing in place: marks the object dirty first.
  Transform& DirtyLocalXfm() {
    SetDirty();
    return mLocalXfm;
  }
  void SetLocalXfm(const Transform& xfm) { DirtyLocalXfm() = xfm; }
  void SetLocalPos(const Vector3& position) { DirtyLocalXfm().v = position; }
  void SetLocalRot(const Vtn::Matrix3& rotation) { DirtyLocalXfm().m = rotation; }
  /// Euler angles, rounded to the steps of FastSin. Any scale is lost.
  void SetLocalRot(const Vector3& degrees);

  // In the world

  const Transform& WorldXfm() {
    if (mDirty) RecalcWorldXfm();
    return mWorldXfm;
  }
  /// These two leave the local transform alone, and hold until the object next becomes dirty.
  void SetWorldXfm(const Transform& xfm);
  void SetWorldPos(const Vector3& position) { SetWorldXfm({mWorldXfm.m, position}); }
  void RecalcWorldXfm();

  bool Dirty() const { return mDirty; }
  void SetDirty() {
    if (!mDirty) SetDirtyForce();
  }
  void SetDirtyForce();

  // The hierarchy

  RndTransformable* TransParent() const { return mParent; }
  /// In the order in which they were attached.
  const std::vector<RndTransformable*>& TransChildren() const { return mChildren; }
  /// With `recalcLocal` the object, and its animation, stay where they are in the world. Refuses a
  /// parent that has a dynamic constraint or would make a cycle.
  void SetTransParent(RndTransformable* parent, bool recalcLocal = false);

  Constraint TransConstraint() const { return mConstraint; }
  bool PreserveScale() const { return mPreserveScale; }
  /// An object with children refuses a dynamic constraint.
  void SetTransConstraint(Constraint constraint, RndTransformable* target, bool preserveScale);
  /// Whether the world transform depends on the camera or a target, and so is always dirty.
  bool HasDynamicConstraint() const { return IsDynamic(mConstraint, mTarget); }

 protected:
  /// Called with each new world transform, except under a dynamic constraint.
  virtual void UpdatedWorldXfm() {}

 private:
  static bool IsDynamic(Constraint constraint, const RndTransformable* target);

  /// Whether this is a bare joint, which has no subclass to look after its Object.
  bool IsPlain() const { return ClassName() == StaticClassName(); }
  bool IsAncestorOf(const RndTransformable* other) const;
  void DirtyChildren();
  void KeepWorldPlacement(RndTransformable* newParent);
  Transform ComposeWithParent() const;
  void ApplyDynamicConstraint();
  void LoadConstraint(BinStream& in, int rev);
  void LoadLinks(BinStream& in, int rev);

  ObjOwnerPtr<RndTransformable> mParent{this};
  std::vector<RndTransformable*> mChildren;
  Transform mLocalXfm;
  Transform mWorldXfm;
  bool mDirty = true;
  bool mPreserveScale = false;
  Constraint mConstraint = kNone;
  ObjPtr<RndTransformable> mTarget{this};
};
