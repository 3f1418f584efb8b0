#pragma once

#include "engine/math/Color.h"
#include "engine/obj/ObjPtr.h"

class RndTex;

/// The settings of fur made of shells. Scenes may hold them and scripts may edit them, but no back
/// end draws fur.
class RndFur : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Fur")

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

 private:
  int mLayers = 12;
  float mThickness = 3;
  float mCurvature = 2;
  float mShellOut = 1;
  float mAlphaFalloff = 0.5f;
  float mStretch = 1;
  float mSlide = 1;
  float mGravity = 1;
  float mFluidity = 0.25f;
  Vtn::Color mRootsTint{0, 0, 0, 1};
  Vtn::Color mEndsTint;
  ObjPtr<RndTex> mFurDetail{this};
  float mFurTiling = 1;
};
