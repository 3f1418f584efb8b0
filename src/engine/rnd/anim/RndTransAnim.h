#pragma once

#include "engine/math/Transform.h"
#include "engine/rnd/anim/KeyAnimator.h"
#include "engine/rnd/anim/Rescaler.h"

class RndTransformable;

struct TransAnimKeys {
  Keys<Vector3> trans;
  Keys<Vtn::Quat> rot;
  Keys<Vector3> scale;
  bool transSpline = false;
  bool scaleSpline = false;
  bool rotSlerp = false;  ///< Changes nothing: rotations have only one kind of blend.
  bool rotSpline = false;
  bool repeatTrans = false;  ///< The path repeats, each pass starting where the last one ended.
  bool followPath = false;   ///< The y axis points along the path.
};

/// Moves a transformable by keys of its position, rotation and scale. Lives in a scene.
class RndTransAnim : public KeyAnimator<RndTransAnim, TransAnimKeys> {
 public:
  OBJ_CLASS_NAME("TransAnim")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float StartFrame() override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mTrans.Target(); }
  void SetKey(float frame) override;

  /// Blends the keys at a frame into `xfm`. With `whole`, a position or rotation that has no keys
  /// is reset, and otherwise it stays.
  void MakeTransform(float frame, Transform& xfm, bool whole, float blend) const;

  RndTransformable* Trans() const { return mTrans; }
  void SetTrans(RndTransformable* trans);

  // The keys owner's lists
  Keys<Vector3>& TransKeys() const { return PlayedKeys().trans; }
  Keys<Vtn::Quat>& RotKeys() const { return PlayedKeys().rot; }
  Keys<Vector3>& ScaleKeys() const { return PlayedKeys().scale; }

 private:
  ObjPtr<RndTransformable> mTrans{this};
  mutable Rescaler mRescaler;
};
