#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"

/// The settings of a ripple over some drawables. Scenes and scripts may hold one, but this renderer
/// has no such effect: it draws nothing, not even the drawables that it claims.
class RndDistort : public RndDrawable {
 public:
  OBJ_CLASS_NAME("Distort")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;

  virtual void Pulse() const {}
  virtual void FireRandom() const {}

 private:
  struct Wave {
    float shine = 0.5f;
    Vector2 center{0.5f, 0.75f};
    float strength = 1;
    float duration = 0.5f;
    float ySize = 0.25f;
    float xScale = 3;
    float wavelength = 0.1f;
    float glint = 0.7f;
    bool single = true;
  };

  ObjPtrList<RndDrawable> mDrawables{this};
  Wave mWave;
};
