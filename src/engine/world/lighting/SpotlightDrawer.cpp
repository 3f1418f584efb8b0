#include "engine/world/lighting/SpotlightDrawer.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"

namespace {

constexpr int kNewestRev = 0;

bool IsBlack(const Vtn::Color& color) { return std::max({color.r, color.g, color.b}) * 255 < 1; }

/// A reflection draws a spotlight a second time. False for one that is there already.
bool AddOnce(std::vector<Spotlight*>& list, Spotlight* spotlight) {
  if (std::ranges::find(list, spotlight) != list.end()) return false;
  list.push_back(spotlight);
  return true;
}

}  // namespace

constinit std::unique_ptr<SpotlightDrawer> SpotlightDrawer::sDefault;

void SpotlightDrawer::Init() {
  Register<SpotlightDrawer>();
  sDefault = std::make_unique<SpotlightDrawer>();
  sDefault->Select();
}

void SpotlightDrawer::Terminate() {
  sDefault.reset();
  if (sCurrent) sCurrent->Deselect();
  ClearLights();
}

SpotlightDrawer::~SpotlightDrawer() { Deselect(); }

void SpotlightDrawer::Select() {
  if (sCurrent == this) return;
  if (sCurrent) TheRnd->UnregisterPostProcessor(sCurrent);
  sCurrent = this;
  TheRnd->RegisterPostProcessor(this);
}

void SpotlightDrawer::Deselect() {
  if (sCurrent != this) return;
  TheRnd->UnregisterPostProcessor(this);
  sCurrent = nullptr;
  if (sDefault) sDefault->Select();
}

void SpotlightDrawer::DrawLight(Spotlight* spotlight) {
  if (spotlight->Showing() && spotlight->Aims() && !IsBlack(spotlight->Light()) &&
      AddOnce(sLights, spotlight)) {
    spotlight->DrawAdditionalSpotlights();
  }
  if (!spotlight->SortsLightCan() && spotlight->LightCanInView()) AddOnce(sLightCans, spotlight);
}

void SpotlightDrawer::ClearLights() {
  sLights.clear();
  sLightCans.clear();
}

void SpotlightDrawer::EndWorld() {
  const bool worldIsWhole = TheRnd->ProcCommands() & kProcSecondSlice;
  if (!worldIsWhole || !RndCam::Current() || (sLights.empty() && sLightCans.empty())) return;

  RndCam::Current()->Select();
  for (Spotlight* spotlight : sLightCans) spotlight->DrawLightCan();

  // Part by part, since like parts mostly share their material.
  const RndEnvironScope restore(nullptr, nullptr);
  const float base = mLevels.total * mLevels.baseIntensity;
  DrawParts(&Spotlight::DrawAdditionalObjects, base);
  DrawParts(&Spotlight::DrawFloorSpot, base);
  DrawParts(&Spotlight::DrawTargetShadow, base);
  DrawParts(&Spotlight::DrawLens, base);
  DrawParts(&Spotlight::DrawBeam, mLevels.total * mLevels.smokeIntensity);
  DrawParts(&Spotlight::DrawFlare, base);
  ClearLights();
}

void SpotlightDrawer::DrawParts(void (Spotlight::*part)(), float level) {
  for (Spotlight* spotlight : sLights) {
    Spotlight::SelectLight(spotlight->Light() * level);
    (spotlight->*part)();
  }
}

Vector2 SpotlightDrawer::NGRadii(const Spotlight::BeamDef& beam) {
  const auto radius = [&](float full, float border) {
    constexpr float kShareOfBorderCut = 0.7f;
    return full * beam.expand * (beam.isCone ? 1 : 1 - kShareOfBorderCut * border);
  };
  return {radius(beam.topRadius, beam.topSideBorder),
          radius(beam.bottomRadius, beam.bottomSideBorder)};
}

void SpotlightDrawer::Load(BinStream& in) {
  if (in.Get<int32_t>() > kNewestRev) return;
  Vtn::Object::Load(in);
  RndDrawable::Load(in);
  in >> mLevels.total >> mLevels.baseIntensity >> mLevels.smokeIntensity;
}

void SpotlightDrawer::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const SpotlightDrawer*>(from)) mLevels = source->mLevels;
}

DataNode SpotlightDrawer::Handle(DataArray* msg, bool warn) {
  return MessageTable<SpotlightDrawer>::DispatchToBases<RndDrawable, Vtn::Object>(*this, msg, warn);
}

bool SpotlightDrawer::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Levels> kProperties{
      {"total", &Levels::total},
      {"base_intensity", &Levels::baseIntensity},
      {"smoke_intensity", &Levels::smokeIntensity},
  };
  return kProperties.Sync<>(mLevels, value, path, index, op) ||
         RndDrawable::SyncProperty(value, path, index, op);
}
