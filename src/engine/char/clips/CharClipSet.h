#pragma once

#include "engine/rnd/scene/RndDir.h"

class CharClip;

/// A scene of clips and their groups, which a driver holds.
class CharClipSet : public RndDir {
 public:
  OBJ_CLASS_NAME("CharClipSet")

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Takes a clip or its name. Null when the set has none of that name.
  CharClip* FindClip(const DataNode& name);
  void RandomizeGroups();
};
