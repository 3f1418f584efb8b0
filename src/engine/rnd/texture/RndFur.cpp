#include "engine/rnd/texture/RndFur.h"

#include "engine/obj/MathProperties.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/texture/RndTex.h"

void RndFur::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  in >> mLayers >> mThickness >> mCurvature;
  if (rev >= 2) in >> mShellOut >> mAlphaFalloff;
  in >> mStretch >> mSlide >> mGravity >> mFluidity;
  in >> mRootsTint >> mEndsTint >> mFurDetail >> mFurTiling;
}

void RndFur::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const RndFur*>(from);
  if (!source) return;
  mLayers = source->mLayers;
  mThickness = source->mThickness;
  mCurvature = source->mCurvature;
  mShellOut = source->mShellOut;
  mAlphaFalloff = source->mAlphaFalloff;
  mStretch = source->mStretch;
  mSlide = source->mSlide;
  mGravity = source->mGravity;
  mFluidity = source->mFluidity;
  mRootsTint = source->mRootsTint;
  mEndsTint = source->mEndsTint;
  mFurDetail = source->mFurDetail;
  mFurTiling = source->mFurTiling;
}

bool RndFur::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndFur> kProperties{
      {"layers", &RndFur::mLayers},
      {"thickness", &RndFur::mThickness},
      {"curvature", &RndFur::mCurvature},
      {"shell_out", &RndFur::mShellOut},
      {"alpha_falloff", &RndFur::mAlphaFalloff},
      {"stretch", &RndFur::mStretch},
      {"slide", &RndFur::mSlide},
      {"gravity", &RndFur::mGravity},
      {"fluidity", &RndFur::mFluidity},
      {"roots_tint", &RndFur::mRootsTint},
      {"ends_tint", &RndFur::mEndsTint},
      {"fur_detail", &RndFur::mFurDetail},
      {"fur_tiling", &RndFur::mFurTiling},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
