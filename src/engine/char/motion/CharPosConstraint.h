#pragma once

#include "engine/char/skeleton/CharPollable.h"
#include "engine/math/Geometry.h"
#include "engine/obj/ObjPtr.h"

class RndTransformable;

/// Keeps transforms inside a box that moves with another and does not turn. Lives in a character's
/// scene.
class CharPosConstraint : public CharPollable {
 public:
  OBJ_CLASS_NAME("CharPosConstraint")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

 private:
  ObjPtr<RndTransformable> mSource{this};
  ObjPtrList<RndTransformable> mTargets{this};
  Box mBox{{1, 1, 1}, {-1, -1, -1}};  ///< An axis whose minimum is above its maximum is free.
};
