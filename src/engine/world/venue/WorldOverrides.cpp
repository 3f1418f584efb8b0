#include "engine/world/venue/WorldOverrides.h"

#include <algorithm>

#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Debug.h"
#include "engine/world/lighting/LightHue.h"
#include "engine/world/lighting/LightPreset.h"

namespace {

/// An override is withdrawn while one of its fields changes.
template <class Override>
bool SyncWithdrawn(Override& self, const PropertyTable<Override>& properties, DataNode& value,
                   DataArray* path, int index, PropOp op) {
  if (!IsReadOp(op)) self.Sync(false);
  const bool synced = properties.template Sync<>(self, value, path, index, op);
  if (!IsReadOp(op)) self.Sync(true);
  return synced;
}

}  // namespace

void WorldBitmapOverride::Sync(bool on) {
  if (!original || !replacement) return;
  Vtn::Object* from = on ? original.Target() : replacement.Target();
  Vtn::Object* to = on ? replacement.Target() : original.Target();
  const Vtn::Object* venue = original.RefOwner();
  for (ObjRef* ref : from->Refs()) {
    // A holder may drop other references as it reacts.
    if (std::ranges::count(from->Refs(), ref) == 0) continue;
    const Vtn::Object* holder = ref->RefOwner();
    if (holder && holder != venue && holder->Dir() != replacement->Dir()) ref->Replace(from, to);
  }
}

bool WorldBitmapOverride::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldBitmapOverride> kProperties{
      {"original", &WorldBitmapOverride::original},
      {"replacement", &WorldBitmapOverride::replacement},
  };
  return SyncWithdrawn(*this, kProperties, value, path, index, op);
}

void WorldBitmapOverride::LoadByFile(BinStream& in, ObjectDir* dir) {
  in >> original;
  const auto file = in.Get<FilePath>();
  const String name = FileGetName(file);
  replacement = nullptr;
  if (name.empty() || !dir) return;
  replacement = dir->Find<RndTex>(name, false);
  if (replacement) return;
  Warn("Loading %s synchronously, please resave %s", name, dir->SceneFile().Str());
  replacement = dir->New<RndTex>(name);
  replacement->SetBitmap(file);
}

BinStream& operator>>(BinStream& in, WorldBitmapOverride& bitmap) {
  return in >> bitmap.original >> bitmap.replacement;
}

void WorldMatOverride::Sync(bool on) {
  if (!mat || !mesh) return;
  if (on) {
    previousMat = mesh->Mat();
    mesh->SetMat(mat);
  } else if (previousMat) {
    mesh->SetMat(previousMat);
  }
}

bool WorldMatOverride::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldMatOverride> kProperties{
      {"mesh", &WorldMatOverride::mesh},
      {"mat", &WorldMatOverride::mat},
  };
  return SyncWithdrawn(*this, kProperties, value, path, index, op);
}

BinStream& operator>>(BinStream& in, WorldMatOverride& mat) { return in >> mat.mesh >> mat.mat; }

void WorldPresetOverride::Sync(bool on) {
  if (preset) preset->SetHue(on ? hue.Get() : nullptr);
}

bool WorldPresetOverride::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldPresetOverride> kProperties{
      {"preset", &WorldPresetOverride::preset},
      {"hue", &WorldPresetOverride::hue},
  };
  return SyncWithdrawn(*this, kProperties, value, path, index, op);
}

BinStream& operator>>(BinStream& in, WorldPresetOverride& preset) {
  return in >> preset.preset >> preset.hue;
}
