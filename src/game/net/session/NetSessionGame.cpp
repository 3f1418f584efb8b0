// From the lobby to a game and back: loading, the common start, and the end.

#include <algorithm>

#include "engine/os/user/User.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"

void NetSession::CheckAllReady() {
  if (mState != kIdle || mPlayers.empty() || !IsHost()) return;
  // The band has to know its new leader first.
  if (mHostMachine != DidezeSession::HostMachine()) return;
  if (!std::ranges::all_of(GetUserList(), &User::IsReady)) return;
  mState = kLoading;
  PopulateLoadingList();
  SendMsgToAll(BeginLoadingMsg());
  Notify(StartLoadingMsg());
}

void NetSession::OnMsg(const BeginLoadingMsg&) {
  if (mState == kJoining) return;
  mState = kLoading;
  PopulateLoadingList();
  if (mSettings.IsRanked()) RegisterArbitration();
  Notify(StartLoadingMsg());
}

void NetSession::PopulateLoadingList() {
  mLoadingMachines.clear();
  for (const User* user : GetUserList()) mLoadingMachines.insert(user->MachineID());
}

void NetSession::DoneLoading() {
  if (Disabled()) return;
  const uint32_t machine = DidezeSession::LocalMachine();
  SendMsgToAll(FinishedLoadingMsg(machine));
  SetDoneLoading(machine);
}

void NetSession::OnMsg(const FinishedLoadingMsg& msg) { SetDoneLoading(msg.loadedMachine); }

void NetSession::SetDoneLoading(uint32_t machine) {
  mLoadingMachines.erase(machine);
  if (IsHost()) CheckAllLoaded();
}

void NetSession::CheckAllLoaded() {
  if (mState != kLoading || !mLoadingMachines.empty() || mStartTimeMs) return;
  if (mSettings.IsRanked()) RegisterArbitration();
  mStartTimeMs = DidezeSession::SessionTimeMs() + (IsLocal() ? 0 : mGameStartDelayMs);
  SendMsgToAll(StartGameOnTimeMsg(*mStartTimeMs));
}

void NetSession::OnMsg(const StartGameOnTimeMsg& msg) { mStartTimeMs = msg.startTimeMs; }

void NetSession::PollStart() {
  if (mState != kLoading || !mStartTimeMs || DidezeSession::SessionTimeMs() < *mStartTimeMs) return;
  StartSession();
  Notify(SyncStartGameMsg());
}

void NetSession::StartSession() { mState = kInGame; }

void NetSession::EndGame(int result, bool arbitrated, bool abandon) {
  // A disabled session has no host to ask.
  if (!Disabled() && !IsHost()) return SendToHost(EndGameMsg(result, arbitrated));
  EndSession(arbitrated, abandon);
  SendMsgToAll(EndGameMsg(result, mSettings.IsRanked()));
  Notify(GameEndedMsg(result));
}

void NetSession::OnMsg(const EndGameMsg& msg) {
  if (mState == kJoining) return;
  if (IsHost()) return EndGame(msg.result, msg.arbitrated);
  EndSession(msg.arbitrated, false);
  Notify(GameEndedMsg(msg.result));
}

void NetSession::EndSession(bool, bool) {
  mState = kIdle;
  mStartTimeMs.reset();
  SetAllLocalReadyStatus(false);
}

/// {session end_game result [arbitrated] [abandon]}
bool NetSession::OnEndGame(DataArray* msg) {
  const int numArgs = msg->Size() - Message::kFirstArg;
  if (numArgs < 1 || numArgs > 3) return true;
  const int result = msg->Int(2);
  const bool arbitrated = numArgs >= 2 && msg->Bool(3);
  EndGame(result, arbitrated, numArgs == 3 && msg->Bool(4));
  return true;
}
