#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"

class RndTransformable;

/// Carries a transform on a rod between two others, as two hands carry a stick. Lives in a
/// character's scene.
class CharIKRod : public CharPollable {
 public:
  OBJ_CLASS_NAME("CharIKRod")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// From now on the dest keeps the place that it has on the rod.
  void SyncBones();

 private:
  /// False, leaving `rod` alone, when an end or the dest is missing.
  bool ComputeRod(Transform& rod) const;

  ObjPtr<RndTransformable> mLeftEnd{this};
  ObjPtr<RndTransformable> mRightEnd{this};
  float mDestPos = 0.5f;  ///< 0 at the left end, 1 at the right.
  ObjPtr<RndTransformable> mSideAxis{
      this};               ///< Its z axis stands in for the line between the ends.
  bool mVertical = false;  ///< The rod's x axis points down instead of following the ends'.
  ObjPtr<RndTransformable> mDest{this};
  Transform mOffset;
};
