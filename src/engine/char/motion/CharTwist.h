#pragma once

// Controllers that spread a bone's twist about its x axis over others, so that the skin between
// them does not wring. Both live in a character's scene.

#include "engine/char/skeleton/CharPollable.h"
#include "engine/obj/ObjPtr.h"

class RndTransformable;

/// Gives a neck bone half the twist that the head has against that bone's parent.
class CharNeckTwist : public CharPollable {
 public:
  OBJ_CLASS_NAME("CharNeckTwist")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

 private:
  ObjPtr<RndTransformable> mTwist{this};
  ObjPtr<RndTransformable> mHead{this};
};

/// Gives a third of the hand's twist each to a forearm bone and to that bone's parent.
class CharForeTwist : public CharPollable {
 public:
  OBJ_CLASS_NAME("CharForeTwist")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// From now on the twist bone stays as far along the forearm as it is, in proportion.
  void MeasureLengthScale();

 private:
  ObjPtr<RndTransformable> mHand{this};
  ObjPtr<RndTransformable> mTwist2{this};
  float mOffset = 0;       ///< Degrees, added to the hand's twist.
  float mLengthScale = 0;  ///< With 0 the twist bone is not moved.
};
