#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/math/Vector.h"
#include "engine/obj/ObjPtr.h"

class RndTransformable;

/// A short movement that a bone makes on top of its clips, such as a hand's at a note: there and
/// back on each "strike". Several on one bone add up. Lives in a character's scene.
class CharStroke : public CharPollable {
 public:
  OBJ_CLASS_NAME("CharStroke")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// Sets out from wherever the last stroke has got to.
  void Strike() { mRising = true; }

 private:
  void Advance(float seconds);

  ObjPtr<RndTransformable> mBone{this};
  // The whole way.
  Vector3 mMove;
  Vector3 mTurn;       ///< Degrees, about the bone's own axes.
  Vector3 mStretch;    ///< Added to a scale of 1.
  float mAttack = 0;   ///< Seconds there.
  float mRelease = 0;  ///< Seconds back.

  bool mRising = false;
  float mProgress = 0;  ///< From 0, the pose of the clips, to 1.
};
