#pragma once

// What adapts shared scenes to one venue without changing their files. The venue holds lists of
// these; `Sync` applies one, or withdraws it.

#include "engine/obj/ObjPtr.h"

class LightHue;
class LightPreset;
class RndMat;
class RndMesh;
class RndTex;

/// Points at `replacement` every use of `original` from outside the replacement's directory.
struct WorldBitmapOverride {
  explicit WorldBitmapOverride(Vtn::Object* owner) : original(owner), replacement(owner) {}

  void Sync(bool on);
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// The old form, which names the replacement's file. A texture that `dir` lacks is made there.
  void LoadByFile(BinStream& in, ObjectDir* dir);

  ObjPtr<RndTex> original;
  ObjPtr<RndTex> replacement;
};

/// Gives a mesh another material.
struct WorldMatOverride {
  explicit WorldMatOverride(Vtn::Object* owner) : mesh(owner), mat(owner), previousMat(owner) {}

  void Sync(bool on);
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  ObjPtr<RndMesh> mesh;
  ObjPtr<RndMat> mat;
  ObjPtr<RndMat> previousMat;
};

/// Gives a lighting preset a hue ramp.
struct WorldPresetOverride {
  explicit WorldPresetOverride(Vtn::Object* owner) : preset(owner), hue(owner) {}

  void Sync(bool on);
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  ObjPtr<LightPreset> preset;
  ObjPtr<LightHue> hue;
};

BinStream& operator>>(BinStream& in, WorldBitmapOverride& bitmap);
BinStream& operator>>(BinStream& in, WorldMatOverride& mat);
BinStream& operator>>(BinStream& in, WorldPresetOverride& preset);
