#include "game/net/sync/SyncStore.h"

#include <algorithm>

#include "engine/system/Debug.h"
#include "game/net/sync/SyncMessages.h"
#include "game/net/sync/Synchronizable.h"

SyncStore* TheSyncStore = nullptr;

SyncStore::SyncStore() { TheSyncStore = this; }

SyncStore::~SyncStore() { TheSyncStore = nullptr; }

void SyncStore::Poll() {
  // By index, since an object's hook may publish or withdraw others.
  for (size_t i = 0; i < mObjects.size(); ++i) mObjects[i]->SynchronizeIfDirty();
}

void SyncStore::RemoveSyncObj(const Synchronizable* object) {
  if (std::erase(mObjects, object) == 0) {
    Warn("Cannot find obj %s to remove from sync obj store", object->GetUniqueTag());
  }
}

Synchronizable* SyncStore::GetSyncObj(std::string_view tag) const {
  const auto found = std::ranges::find(mObjects, tag, &Synchronizable::GetUniqueTag);
  if (found != mObjects.end()) return *found;
  Warn("Sync Obj %s is not in our store", tag);
  return nullptr;
}

void SyncStore::SyncPlayer(int player) {
  for (Synchronizable* object : mObjects) {
    if (object->HasSyncPermission()) object->AddDirtyPlayer(player);
  }
}

void SyncStore::SyncAllPlayers() {
  for (Synchronizable* object : mObjects) {
    if (object->HasSyncPermission()) object->SetSyncDirty(Synchronizable::kSyncAll);
  }
}

void SyncStore::Hold(uint32_t machine, const SyncObjMsg& msg) {
  // A newcomer sends each object that it owns once or twice. A stranger might never stop.
  constexpr size_t kMaxHeld = 16;
  std::vector<SyncObjMsg>& held = mHeld[machine];
  if (held.size() < kMaxHeld) held.push_back(msg);
}

void SyncStore::Release(uint32_t machine) {
  const auto held = mHeld.extract(machine);
  if (!held) return;
  for (const SyncObjMsg& msg : held.mapped()) msg.Apply();
}

void SyncStore::DropHeld() { mHeld.clear(); }
