#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"

class RndTransformable;

/// Fits clips that were made for the average body to another, by scaling the height of a bone above
/// its parent as the deformation did. What the weight keeps from that bone goes to the secondary
/// targets. Lives in a character's scene.
class CharIKScale : public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharIKScale")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// These two measure a deformation. There must be no poll between them.
  void CaptureBefore();
  void CaptureAfter();

 private:
  float WeightAtHeight(float height) const;

  ObjPtr<RndTransformable> mDest{this};
  float mScale = 1;  ///< Between the captures, the height before.
  ObjPtrList<RndTransformable> mSecondaryTargets{this};
  bool mAutoWeight = false;  ///< The weight rises from 0 to 1 between the two heights.
  float mBottomHeight = 0;
  float mTopHeight = 0;
};
