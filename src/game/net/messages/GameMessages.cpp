#include "game/net/messages/GameMessages.h"

#include "engine/obj/ObjectDir.h"
#include "engine/system/Debug.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/lobby/SongSyncPanel.h"
#include "game/net/Net.h"
#include "game/net/messages/NetMessageFactory.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/play/player/Player.h"
#include "game/play/session/GamePanel.h"

namespace {

/// Another machine can ask at any time, so a function that the scripts lack is only reported.
void CallScriptFunction(Symbol name) {
  const DataErrorTrap trap;
  DataArray::Of({name})->Execute();
  if (trap.Failed()) Warn("%s", trap.Error());
}

/// Null, and reported, when there is none.
SongSyncPanel* SongSyncPanelFor(const NetMessage& msg) {
  SongSyncPanel* panel = SongSyncPanel::Instance();
  if (!panel) Warn("%s finds no panel that is agreeing on songs", msg.Name());
  return panel;
}

}  // namespace

void RegisterGameMessages() {
  TheNetMessageFactory->Register<
      PlayerGameplayMsg, RestartGameMsg, LoadAllCharsMsg, PlayerStatsMsg, SetPlayerTrackTypeMsg,
      SetPlayerDifficultyMsg, ReassignPlayerTrackTypeMsg, H2HSetTrackTypesMsg, ReadyForSongsMsg,
      LocalSongsMsg, SharedSongsMsg, LocalBattlesMsg, SharedBattlesMsg>();
}

bool MemberMessage::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->HasPlayerOn(machine);
}

// Playing

// The last deeds of a player who leaves may arrive after the host's word of it.
bool PlayerGameplayMsg::IsAllowedFrom(uint32_t machine) const {
  return !TheNetSession->HasPlayer(player) || TheNetSession->IsPlayerOf(player, machine);
}

void PlayerGameplayMsg::Dispatch() {
  if (!TheDuviUserMgr->GetDuviUser(player)) return;
  if (auto* delegator = ObjectDir::sMainDir->Find<Vtn::Object>("net_gameplay_delegator")) {
    delegator->Handle(Message("incoming_msg", opcode, player, arg1, arg2, arg3), true);
  }
}

void RestartGameMsg::Dispatch() {
  if (TheGamePanel && TheGamePanel->GetState() == UIPanel::kUp) CallScriptFunction("game_restart");
}

void LoadAllCharsMsg::Dispatch() {
  if (TheGameConfig) TheGameConfig->LoadAllChars(false, false);
}

// The leader speaks for a player who has left in mid-song.
bool PlayerStatsMsg::IsAllowedFrom(uint32_t machine) const {
  if (TheNetSession->HasPlayer(player)) return TheNetSession->IsPlayerOf(player, machine);
  return TheDuviUserMgr->IsParticipating(player) && TheSessionMgr->IsLeadingMachine(machine);
}

void PlayerStatsMsg::Dispatch() {
  if (Player* performer = TheGameConfig->GetPlayer(player)) performer->SetStats(stats, score);
}

// Parts

void SetPlayerTrackTypeMsg::Dispatch() {
  if (DuviUser* user = TheDuviUserMgr->GetDuviUser(player)) user->SetTrackType(trackType);
}

void SetPlayerDifficultyMsg::Dispatch() {
  if (DuviUser* user = TheDuviUserMgr->GetDuviUser(player)) user->SetDifficulty(difficulty);
}

void ReassignPlayerTrackTypeMsg::Dispatch() {
  if (trackType < 0 || trackType > kTrackNone || !TheGameConfig->IsPlayerLocal(player)) return;
  TheDuviUserMgr->GetDuviUser(player)->SetTrackType(TrackType{trackType});
}

void H2HSetTrackTypesMsg::Dispatch() { CallScriptFunction("h2h_set_track_types"); }

// Songs

void ReadyForSongsMsg::Dispatch() {
  if (SongSyncPanel* panel = SongSyncPanelFor(*this)) panel->ReadyForSongs();
}

bool LocalSongsMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->ArePlayersOf(std::vector<int>(players.begin(), players.end()), machine);
}

void LocalSongsMsg::Dispatch() {
  TheSongMgr->ProcessRemoteSharedSongs(songs);
  if (SongSyncPanel* panel = SongSyncPanelFor(*this)) {
    panel->ProcessedSongs(std::vector<int>(players.begin(), players.end()));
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
  if (SongSyncPanel* panel = SongSyncPanelFor(*this)) panel->SyncedSongs();
}

// Battles

bool LocalBattlesMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->ArePlayersOf(players, machine);
}

void LocalBattlesMsg::Dispatch() {
  if (!TheTour) return;
  for (const int player : players)
    TheTour->SetSharedBattles(player, challengeBattles, worldBattles);
}

bool SharedBattlesMsg::IsAllowedFrom(uint32_t machine) const {
  return TheSessionMgr->IsLeadingMachine(machine);
}

void SharedBattlesMsg::Dispatch() {
  if (TheTour) TheTour->SyncSharedBattles(challengeBattles, worldBattles);
}
