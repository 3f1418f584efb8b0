#include "game/net/sync/SyncMessages.h"

#include "engine/system/Debug.h"
#include "engine/system/TextStream.h"
#include "game/net/Net.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/messages/SyncRecord.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncStore.h"
#include "game/net/sync/Synchronizable.h"

SyncObjMsg::SyncObjMsg(const Synchronizable& object, uint32_t mask)
    : tag(object.GetUniqueTag()), mask(mask), data(SaveSyncRecord(object, mask)) {}

// Only the host knows for certain who has joined: elsewhere a newcomer's state may arrive before
// the host's word of it, and waits for that.
bool SyncObjMsg::IsAllowedFrom(uint32_t machine) const {
  return !TheNetSession->IsHost() || TheNetSession->HasPlayerOn(machine);
}

void SyncObjMsg::Dispatch() {
  const uint32_t sender = TheNetMessenger->LastSender();
  if (TheNetSession->IsHostMachine(sender) || TheNetSession->HasPlayerOn(sender)) return Apply();
  TheSyncStore->Hold(sender, *this);
}

void SyncObjMsg::Apply() const {
  Synchronizable* object = TheSyncStore->GetSyncObj(tag);
  if (!object) return;
  if (!LoadSyncRecord(*object, data, mask)) return Warn("The state sent for %s is damaged", tag);
  // The load stands, since permission itself changes hands in this way.
  if (object->HasSyncPermission()) Warn("Obj %s has sync permission on multiple machines!", tag);
  object->OnSynchronized(mask);
}

void SyncObjMsg::Print(TextStream& out) const {
  out << MakeString("SyncObj tag = %s, dirtyMask = %x\n", tag, mask);
}

void SyncPlayerMsg::Dispatch() {
  if (Net::GetUser(player)) TheSyncStore->SyncPlayer(player);
}

void SyncAllMsg::Dispatch() { TheSyncStore->SyncAllPlayers(); }
