#pragma once

#include <cstdint>
#include <vector>

#include "engine/system/String.h"
#include "engine/system/Symbol.h"

class BinStream;

/// The extension of scene files.
inline constexpr char kSceneExtension[] = "vesk";

/// One object of a scene file, with the bytes that its PreLoad and PostLoad must read exactly.
struct SceneRecord {
  Symbol className;
  String name;
  std::vector<uint8_t> bytes;
};

/// The contents of a scene file: the root directory, then its objects in the order they load.
struct SceneContainer {
  std::vector<SceneRecord> records;

  void Save(BinStream& out) const;
  /// Fails the stream unless all the rest of it is one scene, with a root and no empty name.
  void Load(BinStream& in);
};
