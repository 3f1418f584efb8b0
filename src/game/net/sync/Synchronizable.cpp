#include "game/net/sync/Synchronizable.h"

#include "engine/system/Debug.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncMessages.h"
#include "game/net/sync/SyncStore.h"

Synchronizable::Synchronizable(std::string_view tag) {
  if (!tag.empty()) Publish(tag);
}

Synchronizable::~Synchronizable() {
  if (!mTag.empty()) Unpublish();
}

void Synchronizable::Publish(std::string_view tag) {
  if (!mTag.empty()) Unpublish();
  mTag = tag;
  if (TheSyncStore && !mTag.empty()) TheSyncStore->AddSyncObj(this);
}

void Synchronizable::Unpublish() {
  if (TheSyncStore) TheSyncStore->RemoveSyncObj(this);
  mTag.clear();
}

bool Synchronizable::IsWrittenBy(uint32_t machine) const {
  return TheNetSession->DecidesForAll(machine);
}

void Synchronizable::SetSyncDirty(uint32_t mask) {
  if (HasSyncPermission()) {
    mDirtyMask |= mask;
  } else {
    Warn("Obj %s cannot SetSyncDirty without permission!", mTag);
  }
}

void Synchronizable::SynchronizeIfDirty() {
  if (mDirtyMask == 0 && mDirtyPlayers.empty()) return;
  const uint32_t dirty = std::exchange(mDirtyMask, 0);
  const std::vector<int> players = std::exchange(mDirtyPlayers, {});
  if (!HasSyncPermission()) return;

  // New players get the clean parts here, and the dirty ones with everybody else.
  if (dirty != kSyncAll) {
    for (const int player : players) TheNetSession->SendMsg(player, SyncObjMsg(*this, ~dirty));
  }
  if (dirty != 0) {
    TheNetSession->SendMsgToAll(SyncObjMsg(*this, dirty));
    OnSynchronizing(dirty);
  }
}
