#pragma once

#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/rnd/scene/TransLayout.h"

/// Places its targets in a pattern about itself whenever its frame is set. Its script type chooses
/// the pattern: "grid", "ring" or "trans_anim". It lives in a scene and does not own the targets,
/// which should have no parents, as it writes their local transforms.
class RndTransArray : public RndAnimatable, public RndTransformable {
 public:
  OBJ_CLASS_NAME("TransArray")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void SetTypeDef(DataArray* def) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override { return mLayout ? mLayout->EndFrame() : 0; }
  void UpdateLayout();

 private:
  TransLayout* LayoutNamed(Symbol name);

  ObjPtrList<RndTransformable> mTargets{this};
  GridLayout mGrid;
  RingLayout mRing;
  TnmLayout mTnm{this};
  TransLayout* mLayout = nullptr;  ///< One of the three, or null.
};
