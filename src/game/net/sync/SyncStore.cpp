#include "game/net/sync/SyncStore.h"

#include <algorithm>

#include "engine/system/Debug.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncMessages.h"
#include "game/net/sync/Synchronizable.h"

SyncStore* TheSyncStore = nullptr;

SyncStore::SyncStore() { TheSyncStore = this; }

SyncStore::~SyncStore() { TheSyncStore = nullptr; }

void SyncStore::Poll() {
  LoadHeld();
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

void SyncStore::Receive(uint32_t machine, const SyncObjMsg& msg) {
  // A machine that takes over sends each object once or twice. Any other might never stop.
  constexpr size_t kMaxHeld = 16;
  LoadHeld();
  // The host waits for no new one.
  if (msg.ApplyFrom(machine) || TheNetSession->IsHost()) return;
  std::vector<SyncObjMsg>& held = mHeld[machine];
  if (held.size() < kMaxHeld) held.push_back(msg);
}

void SyncStore::LoadHeld() {
  // An object's hook may come back here.
  auto all = std::exchange(mHeld, {});
  for (auto& [machine, held] : all) {
    for (SyncObjMsg& msg : held) {
      if (!msg.ApplyFrom(machine)) mHeld[machine].push_back(std::move(msg));
    }
  }
}

void SyncStore::DropHeld() { mHeld.clear(); }
