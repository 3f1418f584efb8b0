// Who is in the session, and how players come, change and go.

#include <algorithm>

#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"
#include "engine/system/Debug.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/messages/SyncRecord.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"

bool NetSession::IsPlayerIdInList(int player) const {
  return std::ranges::count(mPlayers, player) > 0;
}

bool NetSession::IsLocalPlayer(int player) const {
  if (mState == kJoining) return true;
  // Without a station there is no machine to compare with, and nobody from another.
  if (Disabled()) return IsPlayerIdInList(player);
  const User* user = Net::GetUser(player);
  return user && user->MachineID() == DidezeSession::LocalMachine();
}

int NetSession::NumLocalPlayers() const {
  return std::ranges::count_if(mPlayers, [&](int player) { return HasLocalPlayer(player); });
}

int NetSession::NumOpenSlots() const {
  return TheNet->GetGameData()->GetNumPlayersAllowed() - NumPlayers();
}

int NetSession::GetNewPlayerID() const {
  for (int seat = 0; seat < TheUserMgr->MaxUsers(); ++seat) {
    if (!IsPlayerIdInList(seat)) return seat;
  }
  return kNoPlayer;
}

std::vector<User*> NetSession::GetUserList() const {
  std::vector<User*> users;
  if (Disabled()) return users;
  for (const int player : mPlayers) users.push_back(Net::GetUser(player));
  return users;
}

std::vector<User*> NetSession::GetLocalPlayers() const {
  std::vector<User*> users = GetUserList();
  std::erase_if(users, [&](const User* user) { return !IsLocalPlayer(user->UserNum()); });
  return users;
}

std::vector<int> NetSession::RemotePlayers() const {
  std::vector<int> remote;
  for (const int player : mPlayers) {
    if (HasRemotePlayer(player)) remote.push_back(player);
  }
  return remote;
}

std::vector<uint32_t> NetSession::OtherMachines() const {
  std::vector<uint32_t> machines;
  for (const int player : RemotePlayers()) {
    const uint32_t machine = Net::GetUser(player)->MachineID();
    if (std::ranges::count(machines, machine) == 0) machines.push_back(machine);
  }
  return machines;
}

bool NetSession::IsHostMachine(uint32_t machine) const {
  if (Disabled()) return false;
  if (machine == DidezeSession::HostMachine()) return true;
  // The successor of a host that is going may speak before this machine knows of it.
  return DidezeSession::IsHostGoing() && HasPlayerOn(machine);
}

bool NetSession::DecidesForAll(uint32_t machine) const {
  return IsHostMachine(machine) || TheNet->GetGameData()->IsLeadingMachine(machine);
}

bool NetSession::IsPlayerOf(int player, uint32_t machine) const {
  return HasPlayer(player) && Net::GetUser(player)->MachineID() == machine;
}

bool NetSession::ArePlayersOf(std::span<const int> players, uint32_t machine) const {
  return HasPlayerOn(machine) &&
         std::ranges::all_of(players, [&](int player) { return IsPlayerOf(player, machine); });
}

bool NetSession::HasPlayerOn(uint32_t machine) const {
  return std::ranges::any_of(mPlayers, [&](int player) { return IsPlayerOf(player, machine); });
}

// Arrivals

void NetSession::AddLocalToSession(User& user) {
  user.SetMachineID(DidezeSession::LocalMachine());
  if (!IsPlayerIdInList(user.UserNum())) mPlayers.push_back(user.UserNum());
}

void NetSession::AddRemoteToSession(User& user) { mPlayers.push_back(user.UserNum()); }

void NetSession::AddLocalPlayer(int player) {
  User* user = Net::GetUser(player);
  if (IsPlayerIdInList(player)) {
    Disconnect(false);
    TheNet->GetServer()->Logout();
    return;
  }
  if (!user || Disabled()) return Notify(AddPlayerResultMsg(false, kNoPlayer, kNoPlayer));

  user->SetMachineID(DidezeSession::HostMachine());
  user->UpdateOnlineID();
  if (IsHost()) {
    AddLocalToSession(*user);
    SendMsgToAll(NewPlayerMsg(*user));
    Notify(AddPlayerResultMsg(true, player, player));
  } else {
    SetBusy(true);
    mAddingHost = DidezeSession::HostMachine();
    SendToHost(AddPlayerRequestMsg(*user));
  }
}

void NetSession::OnMsg(const AddPlayerRequestMsg& msg) {
  const uint32_t sender = TheNetMessenger->LastSender();
  AddPlayerResponseMsg response;
  if (!CheckJoinableHelper(1, msg.authentication)) {
    User& user = *Net::GetUser(GetNewPlayerID());
    if (LoadSyncRecord(user, msg.record, Synchronizable::kSyncAll)) {
      response = {msg.player, user.UserNum()};
      AdmitRemotePlayer(user, sender);
    }
  }
  TheNetMessenger->DeliverMsg(sender, response, kPacketReliable);
}

void NetSession::AdmitRemotePlayer(User& user, uint32_t machine) {
  user.SetMachineID(machine);
  AddRemoteToSession(user);
  SendToAllClientsExcept(NewPlayerMsg(user), kPacketReliable, machine);
  Notify(NewRemotePlayerMsg(user.UserNum()));
}

void NetSession::OnMsg(const AddPlayerResponseMsg& msg) {
  if (!std::exchange(mAddingHost, std::nullopt)) return;
  // The host may have given the seat that was asked for to somebody else meanwhile.
  const bool accepted = msg.accepted && !IsPlayerIdInList(msg.oldID);
  if (accepted) {
    TheUserMgr->SwapUsers(msg.oldID, msg.newID);
    AddLocalToSession(*Net::GetUser(msg.newID));
  } else if (msg.accepted) {
    SendToHost(PlayerLeftMsg(msg.newID));
  }
  Notify(accepted ? AddPlayerResultMsg(true, msg.oldID, msg.newID)
                  : AddPlayerResultMsg(false, kNoPlayer, kNoPlayer));
  SetBusy(false);
}

void NetSession::PollAddition() {
  // A host that has left will not answer, and its successor has not been asked.
  if (mAddingHost && DidezeSession::HostMachine() != mAddingHost) OnMsg(AddPlayerResponseMsg());
}

void NetSession::OnMsg(const NewPlayerMsg& msg) {
  User& user = *Net::GetUser(msg.player);
  if (!LoadSyncRecord(user, msg.record, Synchronizable::kSyncAll)) {
    return Warn("The record of the new player %d is damaged", msg.player);
  }
  AddRemoteToSession(user);
  Notify(NewRemotePlayerMsg(msg.player));
}

// Changes

void NetSession::UpdateUserData(int player, uint32_t mask) {
  if (mState == kJoining || !HasLocalPlayer(player)) return;
  SendChange(*Net::GetUser(player), mask);
  CheckAllReady();
}

void NetSession::SendChange(const User& user, uint32_t mask) {
  const ChangePlayerMsg msg(user, mask);
  IsHost() ? SendMsgToAll(msg) : SendToHost(msg);
}

void NetSession::SetAllLocalReadyStatus(bool ready) {
  for (User* user : GetLocalPlayers()) {
    if (user->IsReady() != ready) user->SetReady(ready);
  }
}

void NetSession::OnMsg(const ChangePlayerMsg& msg) {
  User& user = *Net::GetUser(msg.player);
  const uint32_t machine = user.MachineID();
  if (!LoadSyncRecord(user, msg.record, msg.mask)) {
    return Warn("The change of player %d is damaged", msg.player);
  }
  // Every record names a machine, but no player can move to another.
  user.SetMachineID(machine);
  if (IsHost()) SendToAllClientsExcept(msg, kPacketReliable, machine);
  CheckAllReady();
  Notify(RemotePlayerChangedMsg(msg.player));
}

// Departures

void NetSession::RemoveLocalPlayer(int player) {
  User* user = Net::GetUser(player);
  if (!user) return;
  std::erase(mPlayers, player);
  SendDeparture(player);
  CheckAllReady();
  user->Reset();
}

void NetSession::SendDeparture(int player) {
  const PlayerLeftMsg msg(player);
  IsHost() ? SendMsgToAll(msg) : SendToHost(msg);
}

void NetSession::OnMsg(const PlayerLeftMsg& msg) {
  ProcessPlayerLeftMsg(msg);
  CheckAllReady();
}

void NetSession::ProcessPlayerLeftMsg(const PlayerLeftMsg& msg) {
  if (std::erase(mPlayers, msg.player) == 0) return;
  if (IsHost()) SendToAllClientsExcept(msg, kPacketReliable, Net::GetUser(msg.player)->MachineID());
  Notify(RemotePlayerLeftMsg(msg.player));
}

void NetSession::RemoveClient(uint32_t machine) {
  TheNetMessenger->FlushClientMessages(machine);
  // The host reports who has left, unless it goes too. Its successor then does.
  if (!IsHost()) return mDepartedMachines.push_back(machine);
  for (const int player : RemotePlayers()) {
    if (IsPlayerOf(player, machine)) ProcessPlayerLeftMsg(PlayerLeftMsg(player));
  }
  CheckAllReady();
  SetDoneLoading(machine);
}
