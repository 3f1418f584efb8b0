#pragma once

#include "engine/rnd/scene/RndDir.h"

/// A set piece: a scene that a venue places as a proxy, as often as it likes.
class WorldInstance : public RndDir {
 public:
  OBJ_CLASS_NAME("WorldInstance")

  void Save(BinStream&) override {}
};
