#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"

/// Draws objects of other scenes at its own place in the draw order, each in its own scene's
/// environment. It keeps the object of one name hidden in each of those scenes for as long as it
/// lives.
class RndDeferDraw : public RndDrawable {
 public:
  OBJ_CLASS_NAME("DeferDraw")

  ~RndDeferDraw() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void DrawShowing() override;

  void SetShowings(bool show);

 private:
  /// Null when `dir` is, or has no such drawable.
  RndDrawable* DeferredIn(ObjectDir* dir) const;

  String mDrawName;
  ObjPtrList<ObjectDir> mDirs{this};
};
