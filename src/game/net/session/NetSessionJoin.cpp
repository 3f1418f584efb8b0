// How a machine joins another's session, on both sides.

#include <set>

#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"
#include "engine/system/Timer.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/messages/SyncRecord.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"
#include "game/net/sync/SyncMessages.h"
#include "game/net/sync/SyncStore.h"

// The joiner

bool NetSession::Join(NetSearchResult* result) {
  const bool alreadyThere = result->Data() == mData;
  if (alreadyThere || !IsLocal()) {
    Notify(JoinResultMsg(alreadyThere ? kJoinAlreadyInSession : kJoinHasRemotePlayers, 0));
    return false;
  }
  SetBusy(true);
  mJobs.CancelJob(mPeerJob);
  mDepartedMachines.clear();
  mLostMachines.clear();
  mPeers.reset();
  mPeers = std::make_unique<DidezeSession>(false);
  TheSyncStore->DropHeld();
  mState = kJoining;
  mJoinTarget = result->Data();
  return true;
}

void NetSession::ContinueJoin(bool connected) {
  // Once its host has left, this machine may be the host itself, and has nobody to ask.
  if (!connected || DidezeSession::IsMaster()) {
    return OnMsg(JoinResponseMsg(kJoinSessionFailed, 0));
  }
  mJoinedHost = DidezeSession::HostMachine();
  SendToHost(JoinRequestMsg(GetUserList(), mSettings.ModeID()));
  mJoinDeadlineMs = SystemMs() + mJoinWaitMs;
}

void NetSession::PollJoin() {
  if (!mJoinDeadlineMs) return;
  if (DidezeSession::HostMachine() != mJoinedHost) {
    // The host was about to leave, and will not answer.
    OnMsg(JoinResponseMsg(kJoinSessionFailed, 0));
  } else if (SystemMs() >= *mJoinDeadlineMs) {
    OnMsg(JoinResponseMsg(kJoinTimedOut, 0));
  }
}

void NetSession::OnMsg(JoinResponseMsg msg) {
  if (mState != kJoining) return;
  if (msg.Joined() && (Disabled() || !SeatsAllPlayers(msg))) msg = {kJoinSessionFailed, 0};
  if (msg.Joined()) {
    TakeSeats(msg);
  } else {
    HostPeerSession();
    FinishJoin(msg);
  }
  mJoinTarget = {};
  mState = kIdle;
  mJoinDeadlineMs.reset();
  SetBusy(false);
  Notify(JoinResultMsg(msg.error, msg.customError));
}

bool NetSession::SeatsAllPlayers(const JoinResponseMsg& response) const {
  std::set<int> seats;
  for (const int player : mPlayers) {
    const int seat = response.GetNewPlayerID(player);
    if (!Net::GetUser(seat) || !seats.insert(seat).second) return false;
  }
  return true;
}

void NetSession::TakeSeats(JoinResponseMsg& response) {
  const std::vector<User*> users = GetUserList();
  const User* localHost = Net::GetUser(mLocalHost);
  mPlayers.clear();
  FinishJoin(response);
  mData = mJoinTarget;
  mHostMachine = mJoinedHost;
  mHasInvited = false;

  for (User* user : users) {
    const int oldID = user->UserNum();
    const int newID = response.GetNewPlayerID(oldID);
    TheUserMgr->SwapUsers(oldID, newID);
    response.SwapOldIDs(oldID, newID);
    AddLocalToSession(*user);
  }
  if (localHost) mLocalHost = localHost->UserNum();
}

// The host

std::optional<NetSession::Refusal> NetSession::CheckJoinableHelper(
    int count, const NetBlob& authentication) const {
  if (!IsHost()) return Refusal{kJoinNotHost};
  if (mBusy) return Refusal{kJoinHostBusy};
  const int freeSeats = TheUserMgr->MaxUsers() - NumPlayers();
  if (std::min(NumOpenSlots(), freeSeats) < count) return Refusal{kJoinNoRoom};

  Refusal byGame{kJoinRefusedByGame};
  BufStream in(authentication);
  const bool admitted = TheNet->GetGameData()->AuthenticateJoin(in, byGame.custom);
  if (!admitted || in.Fail() || count == 0) return byGame;
  return std::nullopt;
}

void NetSession::OnMsg(const JoinRequestMsg& msg) {
  if (mState == kJoining) return;
  const int count = static_cast<int>(msg.joiners.size());
  if (const auto refusal = CheckJoinableHelper(count, msg.authentication)) {
    return DenyRequest(*refusal);
  }
  if (msg.modeID != mSettings.ModeID()) return DenyRequest({kJoinModeMismatch});

  const std::vector<User*> seats = LoadJoiners(msg);
  if (seats.empty()) return DenyRequest({kJoinRefusedByGame});
  AcceptRequest(msg, seats);
}

/// Loads the joiners into the lowest free seats, and gives those; none if a record is damaged.
std::vector<User*> NetSession::LoadJoiners(const JoinRequestMsg& request) const {
  std::vector<User*> seats;
  int seat = 0;
  for (const JoinRequestMsg::Joiner& joiner : request.joiners) {
    while (IsPlayerIdInList(seat)) ++seat;
    User* user = Net::GetUser(seat++);
    if (!LoadSyncRecord(*user, joiner.record, Synchronizable::kSyncAll)) {
      for (User* loaded : seats) loaded->Reset();
      return {};
    }
    seats.push_back(user);
  }
  return seats;
}

void NetSession::AcceptRequest(const JoinRequestMsg& request, const std::vector<User*>& seats) {
  const uint32_t sender = TheNetMessenger->LastSender();
  JoinResponseMsg response(kJoinSuccess, 0);
  for (size_t i = 0; i < seats.size(); ++i) {
    response.SetNewPlayerID(request.joiners[i].player, seats[i]->UserNum());
    AdmitRemotePlayer(*seats[i], sender);
  }
  TheNetMessenger->DeliverMsg(sender, response, kPacketReliable);
  for (const User* user : GetUserList()) {
    if (user->MachineID() == sender) continue;
    TheNetMessenger->DeliverMsg(sender, NewPlayerMsg(*user), kPacketReliable);
  }
  UpdateSyncStore(*seats.front());
  Notify(ProcessedJoinRequestMsg(true));
}

void NetSession::DenyRequest(Refusal refusal) {
  TheNetMessenger->DeliverMsg(TheNetMessenger->LastSender(),
                              JoinResponseMsg(refusal.error, refusal.custom), kPacketReliable);
  Notify(ProcessedJoinRequestMsg(false));
}

/// Has every owner of a synchronised object send it to the user's machine, and that machine send
/// its own to everybody.
void NetSession::UpdateSyncStore(const User& user) {
  TheSyncStore->SyncPlayer(user.UserNum());
  SendToAllClientsExcept(SyncPlayerMsg(user.UserNum()), kPacketReliable, user.MachineID());
  SendMsg(user.UserNum(), SyncAllMsg());
}
