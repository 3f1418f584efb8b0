#include "game/band/session/PlayerProviders.h"

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "game/band/session/EventReasons.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/Net.h"
#include "game/net/session/NetSession.h"
#include "game/net/voice/VoiceChat.h"

DataNode PlayersProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PlayersProvider> kMessages{
      {"cleanup", &PlayersProvider::Cleanup},
      {"refresh_player_list", &PlayersProvider::RefreshUserList},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void PlayersProvider::RefreshUserList() {
  mUsers.clear();
  for (DuviUser* user : TheDuviUserMgr->GetDuviUsers()) {
    if (Lists(user->UserNum())) mUsers.push_back(user);
  }
}

User* PlayersProvider::UserAt(int row) const {
  return row >= 0 && row < NumData() ? mUsers[row] : nullptr;
}

String PlayersProvider::Text(int, int data, Symbol) const {
  const User* user = UserAt(data);
  return user ? user->UserName() : "";
}

RemotePlayersProvider::RemotePlayersProvider() {
  SetName("remote_players_provider", ObjectDir::sMainDir);
}

RemotePlayersProvider::~RemotePlayersProvider() = default;

DataNode RemotePlayersProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RemotePlayersProvider> kMessages{
      {"kick_player", &RemotePlayersProvider::KickPlayer},
      {"toggle_mute_status", &RemotePlayersProvider::ToggleMuteStatus},
      {"set_show_mute_status", &RemotePlayersProvider::SetShowMuteStatus},
      {"get_size", &RemotePlayersProvider::NumData},
  };
  return kMessages.Dispatch<PlayersProvider>(*this, msg, warn);
}

bool RemotePlayersProvider::Lists(int player) const {
  return TheNetSession->HasRemotePlayer(player);
}

void RemotePlayersProvider::InitData(RndDir* dir) {
  mCheckedMat = dir ? dir->Find<RndMat>("checked.mat", false) : nullptr;
  mUncheckedMat = dir ? dir->Find<RndMat>("unchecked.mat", false) : nullptr;
  RefreshUserList();
}

RndMat* RemotePlayersProvider::Mat(int, int data, Symbol) const {
  if (!mShowMuteStatus) return nullptr;
  return IsMuted(data) ? mCheckedMat : mUncheckedMat;
}

void RemotePlayersProvider::Cleanup() {
  PlayersProvider::Cleanup();
  mShowMuteStatus = false;
}

void RemotePlayersProvider::ToggleMuteStatus(int row) {
  if (const User* user = UserAt(row)) {
    TheNet->GetVoiceChat().SetMuted(user->MachineID(), !IsMuted(row));
  }
}

bool RemotePlayersProvider::IsMuted(int row) const {
  const User* user = UserAt(row);
  return user && TheNet->GetVoiceChat().IsMuted(user->MachineID());
}

void RemotePlayersProvider::KickPlayer(int row) {
  const User* user = UserAt(row);
  if (user && Lists(user->UserNum())) TheNetSession->SendMsg(user->UserNum(), KickPlayerMsg());
}

bool KickPlayerMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->IsHostMachine(machine);
}

void KickPlayerMsg::Dispatch() {
  TheFrontEnd->TriggerEvent("disband", Message("init", kDisbandKicked));
}

SessionPlayersProvider::SessionPlayersProvider() {
  SetName("session_players_provider", ObjectDir::sMainDir);
}

DataNode SessionPlayersProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SessionPlayersProvider> kMessages{
      {"show_gamercard", &SessionPlayersProvider::ShowGamercard},
  };
  return kMessages.Dispatch<PlayersProvider>(*this, msg, warn);
}

bool SessionPlayersProvider::Lists(int player) const {
  return TheNetSession->HasPlayer(player) || TheDuviUserMgr->IsParticipating(player);
}
