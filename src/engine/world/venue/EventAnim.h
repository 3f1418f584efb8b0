#pragma once

#include "engine/rnd/scene/RndAnimatable.h"

/// An animation of a venue that moves nothing itself: it keeps a frame, and has a script type.
class EventAnim : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("EventAnim")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
};
