#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndHighlightable.h"

class CharWeightable;
class RndTransformable;

/// Keeps a bone on a spot, such as a fret, and glides it to another in time with the song. Lives in
/// a character's scene.
class CharIKMidi : public RndHighlightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharIKMidi")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Highlight() override {}

  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// Glides there from the next poll on. Null lets go of the bone.
  void NewSpot(RndTransformable* spot, float beats);

 private:
  void TakeNewSpot();
  void BlendAnim(float beats);
  void OnNewSpot(const String& name, float beats);

  ObjPtr<RndTransformable> mBone{this};
  ObjPtr<RndTransformable> mCurSpot{this};
  ObjPtr<RndTransformable> mNewSpot{this};
  bool mSpotChanged = false;
  // The bone in the frame of its spot, as the glide began and now.
  Transform mStartOffset;
  Transform mBlendOffset;
  float mFraction = 0;
  float mFractionPerBeat = 0;

  ObjPtr<CharWeightable> mAnimBlendWeightable{this};  ///< Fades in and out during a glide.
  float mAnimBlendMax = 1;
  float mBlendPerBeat = 0;
  float mBlendWeight = 0;
};
