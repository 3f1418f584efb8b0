#pragma once

#include "engine/rnd/scene/RndAnimatable.h"

/// Plays another animatable through a mapping of its frames: faster, shifted, in steps, shaking,
/// looped or back and forth. Lives in a scene.
class RndAnimFilter : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("AnimFilter")

  /// What becomes of a frame outside the range. Scene records and scripts use these numbers.
  enum RangeType : int { kRange, kLoop, kBackAndForth };

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float StartFrame() override;
  float EndFrame() override;
  bool Loop() override { return mMap.type >= kLoop; }
  Vtn::Object* AnimTarget() override { return mAnim; }
  void ListAnimChildren(std::vector<RndAnimatable*>& children) const override;

  RndAnimatable* Anim() const { return mAnim; }
  /// Takes its rate and range too. Refuses an animatable that plays this filter.
  void SetAnim(RndAnimatable* anim);
  RangeType GetType() const { return mMap.type; }
  float Start() const { return mMap.start; }
  float End() const { return mMap.end; }
  float Period() const { return mMap.period; }
  /// The animatable's frames for each of the filter's; negative when it plays backwards.
  float Scale() const;
  float FrameOffset() const;

 private:
  struct Mapping {
    float period = 0;  ///< The time of one pass. Unless 0, it takes the place of the scale.
    float start = 0;
    float end = 0;
    float scale = 1;
    float offset = 0;
    float snap = 0;    ///< The step that frames are rounded to; 0 for none.
    float jitter = 0;  ///< The largest random offset, in frames.
    RangeType type = kRange;
  };

  void Attach(RndAnimatable* anim);
  float Jittered(float frame);
  float FitToRange(float frame) const;
  /// The filter's frame that maps to one of the animatable's.
  float Unmapped(float frame) const;
  DataArrayPtr SafeAnims(ObjectDir* dir) const;

  ObjPtr<RndAnimatable> mAnim{this};
  Mapping mMap;
  float mLastJitteredFrame = 0;
};
