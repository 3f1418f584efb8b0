#pragma once

#include "engine/math/Color.h"
#include "engine/math/Rect.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"

/// Fills a rectangle of the screen, for a fade, a flash or a letterbox. Lives in a scene.
class RndScreenMask : public RndDrawable {
 public:
  OBJ_CLASS_NAME("ScreenMask")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void DrawShowing() override;

 private:
  /// `area` is the part of the target, in pixels, that the rectangle's fractions refer to.
  void Fill(const Vtn::Rect& area) const;

  ObjPtr<RndMat> mMat{this};
  Vtn::Color mColor;
  Vtn::Rect mRect{0, 0, 1, 1};
  bool mUseCamRect = false;
};
