#pragma once

// The patterns in which a RndTransArray places its targets. It owns one of each.

#include "engine/math/Keys.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"

class RndTransAnim;
class RndTransformable;

/// The keys that animate one number of a layout. To scripts, a list of (frame value) records that
/// keeps itself in order.
struct LayoutKeys {
  /// `fallback` when there are no keys.
  float At(float frame, float fallback) const;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  Keys<float> keys;
};

class TransLayout {
 public:
  virtual ~TransLayout() = default;

  /// Sets each target's local transform to its place in the pattern, about `world`.
  void Update(float frame, const Transform& world, const ObjPtrList<RndTransformable>& targets);
  virtual float EndFrame() const = 0;

 private:
  virtual void SetFrame(float frame) = 0;
  virtual Transform MakeTransform(int index, int count) const = 0;
};

/// Centred rows along x, filled one by one; targets that do not fit go on into further rows.
struct GridLayout final : TransLayout {
  void Load(BinStream& in);
  float EndFrame() const override;
  void SetFrame(float frame) override;
  Transform MakeTransform(int index, int count) const override;

  int32_t rows = 5;
  int32_t cols = 5;
  float rowSpacing = 50;
  float colSpacing = 50;
  LayoutKeys rowKeys;
  LayoutKeys colKeys;
  LayoutKeys rowSpacingKeys;
  LayoutKeys colSpacingKeys;
};

/// Evenly round a circle, from the y axis through the x axis.
struct RingLayout final : TransLayout {
  void Load(BinStream& in);
  float EndFrame() const override { return radiusKeys.keys.LastFrame(); }
  void SetFrame(float frame) override { radius = radiusKeys.At(frame, radius); }
  Transform MakeTransform(int index, int count) const override;

  float radius = 50;
  bool rotate = false;
  bool invertOrder = false;
  LayoutKeys radiusKeys;
};

/// Evenly along the frames of an animation, from `start` to just short of `end`.
struct TnmLayout final : TransLayout {
  explicit TnmLayout(Vtn::Object* owner) : anim(owner) {}

  void Load(BinStream& in);
  float EndFrame() const override { return offsetKeys.keys.LastFrame(); }
  void SetFrame(float frame) override { offset = offsetKeys.At(frame, offset); }
  Transform MakeTransform(int index, int count) const override;

  ObjPtr<RndTransAnim> anim;
  float start = 0;
  float end = 1;
  float offset = 0;
  LayoutKeys offsetKeys;
};
