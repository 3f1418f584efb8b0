#include "engine/rnd/scene/RndDeferDraw.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"

namespace {

void DrawAsItsSceneWould(RndDrawable& drawable) {
  auto* scene = dynamic_cast<RndDir*>(drawable.Dir());
  if (!scene) {
    drawable.Draw();
  } else if (scene->Showing()) {
    const RndEnvironScope lighting(scene->Env(), &scene->WorldXfm().v);
    drawable.Draw();
  }
}

}  // namespace

RndDeferDraw::~RndDeferDraw() { SetShowings(true); }

DataNode RndDeferDraw::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndDeferDraw>::DispatchToBases<RndDrawable, Vtn::Object>(*this, msg, warn);
}

bool RndDeferDraw::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndDeferDraw> kProperties{
      {"objects", &RndDeferDraw::mDirs},
      {"draw_name", &RndDeferDraw::mDrawName},
  };
  return kProperties.Sync<RndDrawable>(*this, value, path, index, op);
}

void RndDeferDraw::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndDeferDraw*>(from)) {
    mDirs = source->mDirs;
    mDrawName = source->mDrawName;
  }
}

void RndDeferDraw::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  RndDrawable::Load(in);
  in >> mDrawName >> mDirs;
  SetShowings(false);
}

void RndDeferDraw::DrawShowing() {
  for (ObjectDir* dir : mDirs) {
    RndDrawable* drawable = DeferredIn(dir);
    if (!drawable) continue;
    drawable->SetShowing(true);
    DrawAsItsSceneWould(*drawable);
    drawable->SetShowing(false);
  }
}

void RndDeferDraw::SetShowings(bool show) {
  for (ObjectDir* dir : mDirs) {
    if (RndDrawable* drawable = DeferredIn(dir)) drawable->SetShowing(show);
  }
}

RndDrawable* RndDeferDraw::DeferredIn(ObjectDir* dir) const {
  RndDrawable* drawable = dir ? dir->Find<RndDrawable>(mDrawName, false) : nullptr;
  return drawable == this ? nullptr : drawable;
}
