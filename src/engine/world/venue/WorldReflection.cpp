#include "engine/world/venue/WorldReflection.h"

#include "engine/char/skeleton/Character.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/system/ScopedValue.h"

namespace {

void DrawReflected(RndDrawable& drawable) {
  auto* character = dynamic_cast<Character*>(&drawable);
  if (character) character->Handle(Message("start_reflect"), false);
  drawable.Draw();
  if (character) character->Handle(Message("end_reflect"), false);
}

}  // namespace

WorldReflection::WorldReflection() : mCam(New<RndCam>()) {}

WorldReflection::~WorldReflection() = default;

DataNode WorldReflection::Handle(DataArray* msg, bool warn) {
  return MessageTable<WorldReflection>::DispatchToBases<RndTransformable, RndDrawable, Vtn::Object>(
      *this, msg, warn);
}

bool WorldReflection::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldReflection> kProperties{
      {"vertical_stretch", &WorldReflection::mVerticalStretch},
      {"draws", &WorldReflection::mDraws},
  };
  return kProperties.Sync<RndTransformable, RndDrawable>(*this, value, path, index, op);
}

void WorldReflection::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const WorldReflection*>(from)) {
    mVerticalStretch = source->mVerticalStretch;
    mDraws = source->mDraws;
  }
}

void WorldReflection::Load(BinStream& in) {
  in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  in >> mVerticalStretch >> mDraws;
}

void WorldReflection::DrawShowing() {
  RndCam* viewer = RndCam::Current();
  if (!viewer || mDrawing || mVerticalStretch == 0 || !WiiPostProc::FullEffects()) return;
  const ScopedValue drawing(mDrawing, true);
  PlaceCamera(*viewer);
  mCam->Select();
  for (RndDrawable* drawable : mDraws) {
    if (drawable) DrawReflected(*drawable);
  }
  viewer->Select();
}

void WorldReflection::PlaceCamera(RndCam& viewer) {
  mCam->Copy(&viewer, kCopyDeep);
  mCam->SetTransParent(nullptr);
  mCam->SetTransConstraint(kNone, nullptr, false);

  Transform flip;
  flip.m.z.z = -mVerticalStretch;
  const Transform mirror = Inverse(WorldXfm()) * flip * WorldXfm();
  mCam->SetLocalXfm(viewer.WorldXfm() * Inverse(mirror));
}
