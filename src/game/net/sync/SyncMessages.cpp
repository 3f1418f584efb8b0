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

// Only the host knows for certain who has joined.
bool SyncObjMsg::IsAllowedFrom(uint32_t machine) const {
  return !TheNetSession->IsHost() || TheNetSession->HasPlayerOn(machine);
}

bool SyncPlayerMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->IsHostMachine(machine);
}

bool SyncAllMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->IsHostMachine(machine);
}

void SyncObjMsg::Dispatch() { TheSyncStore->Receive(TheNetMessenger->LastSender(), *this); }

bool SyncObjMsg::ApplyFrom(uint32_t machine) const {
  Synchronizable* object = TheSyncStore->GetSyncObj(tag);
  if (!object) return true;
  if (!object->IsWrittenBy(machine)) return false;
  if (!LoadSyncRecord(*object, data, mask)) {
    Warn("The state sent for %s is damaged", tag);
    return true;
  }
  // The load stands, since permission itself changes hands in this way.
  if (object->HasSyncPermission()) Warn("Obj %s has sync permission on multiple machines!", tag);
  object->OnSynchronized(mask);
  return true;
}

void SyncObjMsg::Print(TextStream& out) const {
  out << MakeString("SyncObj tag = %s, dirtyMask = %x\n", tag, mask);
}

void SyncPlayerMsg::Dispatch() {
  if (Net::GetUser(player)) TheSyncStore->SyncPlayer(player);
}

void SyncAllMsg::Dispatch() { TheSyncStore->SyncAllPlayers(); }
