#include "game/band/songs/SongMessages.h"

#include "engine/system/Debug.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/songs/SongSync.h"
#include "game/net/Net.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"

namespace {

/// Null, and reported, when there is none.
SongSync* SongSyncFor(const NetMessage& msg) {
  SongSync* sync = SongSync::Instance();
  if (!sync) Warn("%s finds no panel that is agreeing on songs", msg.Name());
  return sync;
}

}  // namespace

void ReadyForSongsMsg::Dispatch() {
  if (SongSync* sync = SongSyncFor(*this)) sync->ReadyForSongs();
}

bool LocalSongsMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->ArePlayersOf(std::vector<int>(players.begin(), players.end()), machine);
}

void LocalSongsMsg::Dispatch() {
  TheSongMgr->ProcessRemoteSharedSongs(TheNetMessenger->LastSender(), songs);
  if (SongSync* sync = SongSyncFor(*this)) {
    sync->ProcessedSongs(std::vector<int>(players.begin(), players.end()));
  }
}

bool SharedSongsMsg::IsAllowedFrom(uint32_t machine) const {
  return TheSessionMgr->IsLeadingMachine(machine);
}

void SharedSongsMsg::Dispatch() {
  if (oversized) {
    TheFrontEnd->TriggerEvent("lost_connection");
    TheNetSession->Disconnect(false);
    TheNet->GetServer()->Logout();
  }
  TheSongMgr->SyncSharedSongs(songs);
  if (SongSync* sync = SongSyncFor(*this)) sync->SyncedSongs();
}
