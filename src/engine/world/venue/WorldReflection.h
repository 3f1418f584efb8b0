#pragma once

#include <memory>

#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

/// Draws the image of some drawables in a mirror, which is its own x-y plane. It clips nothing:
/// draw it first, and a translucent floor over it. Lives in a venue. Without the renderer's full
/// effects it shows nothing.
class WorldReflection : public RndDrawable, public RndTransformable {
 public:
  OBJ_CLASS_NAME("WorldReflection")

  WorldReflection();
  ~WorldReflection() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void Highlight() override {}

  /// A character hears "start_reflect" before its image is drawn, and "end_reflect" after.
  void DrawShowing() override;

 private:
  void PlaceCamera(RndCam& viewer);

  ObjPtrList<RndDrawable> mDraws{this};
  float mVerticalStretch = 1;  ///< Scales the image away from the mirror.
  std::unique_ptr<RndCam> mCam;
  bool mDrawing = false;
};
