#include "engine/rnd/effects/RndDistort.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"

void RndDistort::ListDrawChildren(std::vector<RndDrawable*>& children) {
  for (RndDrawable* drawable : mDrawables) {
    if (drawable) children.push_back(drawable);
  }
}

DataNode RndDistort::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndDistort> kMessages{
      {"fire_pulse", &RndDistort::Pulse},
      {"fire_random", &RndDistort::FireRandom},
  };
  const DataNode result = kMessages.DispatchToBases<RndDrawable, Vtn::Object>(*this, msg, false);
  return result.IsUnhandled() ? kMessages.Dispatch<>(*this, msg, warn) : result;
}

bool RndDistort::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndDistort> kProperties{{"drawables", &RndDistort::mDrawables}};
  static const PropertyTable<Wave> kWave{
      {"shine", &Wave::shine},           {"center", &Wave::center}, {"strength", &Wave::strength},
      {"duration", &Wave::duration},     {"ysize", &Wave::ySize},   {"xscale", &Wave::xScale},
      {"wavelength", &Wave::wavelength}, {"glint", &Wave::glint},   {"single", &Wave::single},
  };
  return kProperties.Sync<RndDrawable>(*this, value, path, index, op) ||
         kWave.Sync<>(mWave, value, path, index, op);
}

void RndDistort::Copy(const Vtn::Object* from, CopyType type) {
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndDistort*>(from)) {
    mDrawables = source->mDrawables;
    mWave = source->mWave;
  }
}

void RndDistort::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  RndDrawable::Load(in);
  in >> mDrawables >> mWave.shine;
  if (rev < 1) return;
  in >> mWave.center >> mWave.strength >> mWave.duration >> mWave.ySize >> mWave.xScale;
  in >> mWave.wavelength >> mWave.glint >> mWave.single;
}
