#include "game/band/session/SessionMgr.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/rnd/Rnd.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/CharData.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/PlayerProviders.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/band/users/PadKinds.h"
#include "game/net/session/NetSession.h"

SessionMgr* TheSessionMgr = nullptr;

/// What a user is to have again once the session, whose making resets every user, is ready.
struct SessionMgr::SavePlayer {
  DuviUser* user = nullptr;
  ControllerType controllerType = kControllerNone;
  std::shared_ptr<CharData> character;
  int slot = 0;

  void Restore() const {
    user->SetControllerType(controllerType);
    user->SetChar(character.get(), true);
    TheGameConfig->SetPlayerSlotNum(user->UserNum(), slot);
  }
};

namespace {

bool HasPadIn(const DuviUser* user, uint32_t padMask) {
  return user->GetPadNum() >= 0 && (padMask >> user->GetPadNum() & 1);
}

/// An instrument that is built round a remote, as a singer's is, must keep its pad when unplugged.
void ClaimPad(DuviUser* user) {
  user->SetVocalPadLocked(IsDedicatedPad(user->GetPadNum()) ||
                          user->GetControllerType() == kControllerVocals);
  if (user->IsWiiRemoteController()) LockWiiJoypad(user->GetPadNum());
  if (TheRnd) TheRnd->AddUserNumber(user->UserNum());
}

void ReleasePad(int player) {
  UnlockWiiJoypad(JoypadGetUsersPadNum(player));
  if (TheRnd) TheRnd->RemoveUserNumber(player);
}

void ReleaseAllPads() {
  UnlockAllWiiJoypads();
  if (TheRnd) TheRnd->RemoveAllUserNumbers();
}

}  // namespace

void SessionMgr::Init() { TheSessionMgr = new SessionMgr; }

void SessionMgr::Terminate() { delete std::exchange(TheSessionMgr, nullptr); }

SessionMgr::SessionMgr()
    : mMatchmaker(std::make_unique<Matchmaker>()),
      mRemotePlayers(std::make_unique<RemotePlayersProvider>()),
      mSessionPlayers(std::make_unique<SessionPlayersProvider>()) {
  SetName("session_mgr", ObjectDir::sMainDir);
}

SessionMgr::~SessionMgr() = default;

DataNode SessionMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SessionMgr> kMessages{
      {"add_local_user", &SessionMgr::AddLocalUser},
      {"remove_local_player", &SessionMgr::RemoveLocalPlayer},
      {"unlock_pads", [](SessionMgr&) { ReleaseAllPads(); }},
      {"update_duvi_leader", &SessionMgr::UpdateDuviLeader},
      {"is_remaking", [](SessionMgr& self) { return self.mJoining && self.mReadding; }},
      {"get_leader_num", &SessionMgr::GetLeaderNum},
      {"get_leader_user", &SessionMgr::GetLeaderUser},
      {"set_leader_num", &SessionMgr::SetLeaderNum},
      {SessionReadyMsg::kType, &SessionMgr::OnSessionReady},
      {AddPlayerResultMsg::kType, &SessionMgr::OnAddPlayerResult},
      {SigninChangedMsg::kType, &SessionMgr::OnSigninChanged},
  };
  return kMessages.Dispatch<Vtn::Object, MsgSource>(*this, msg, warn);
}

void SessionMgr::Poll() { mMatchmaker->Poll(); }

// Joining

void SessionMgr::AddLocalUser(DuviUser* user) {
  // Until the session has answered for one user it cannot take another.
  if (!user || mJoining) return ReportResult(nullptr);
  const SavePlayer joining{user, user->ConnectedControllerType()};
  if (TheNetSession->NumPlayers() == 0) {
    ClaimPad(user);
    MakeSessionFor(joining, false);
    ChooseLeader(*user);
    Handle(Message("wait_for_session"), false);
  } else {
    // The seat may still hold what it had of somebody who left in mid-song.
    if (!TheNetSession->HasPlayer(user->UserNum())) user->Reset();
    user->SetControllerType(joining.controllerType);
    ClaimPad(user);
    if (const DuviUser* host = TheDuviUserMgr->GetDuviUser(TheNetSession->GetLocalHost())) {
      user->SetNetUIState(host->GetNetUIState());
    }
    StartJoining(joining, AddPlayerResultMsg::kType);
    TheNetSession->AddLocalPlayer(user->UserNum());
    // The session does not answer for a player that it has already.
    if (mJoining && !TheNetSession->IsBusy()) OnAddPlayerResult(AddPlayerResultMsg(false, -1, -1));
  }
  controllers::AssignUSBMics();
}

void SessionMgr::MakeSessionFor(const SavePlayer& player, bool readding) {
  mReadding = readding;
  StartJoining(player, SessionReadyMsg::kType);
  ThePlatformMgr->SetLoginPad(player.user->GetPadNum());
  TheNetSession->Reset(player.user->UserNum(), true);
}

void SessionMgr::StartJoining(const SavePlayer& player, Symbol answer) {
  mJoining = std::make_unique<SavePlayer>(player);
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
  TheNetSession->AddSink(this, answer);
}

SessionMgr::SavePlayer SessionMgr::StopJoining() {
  ThePlatformMgr->RemoveSink(this);
  TheNetSession->RemoveSink(this);
  return *std::exchange(mJoining, nullptr);
}

void SessionMgr::ReportResult(DuviUser* added) {
  Handle(Message(AddLocalUserResultMsg::kType, added != nullptr, added ? DataNode(added) : 0),
         false);
}

DataNode SessionMgr::OnSessionReady(const SessionReadyMsg& msg) {
  if (!mJoining) return DataNode::Unhandled();
  const SavePlayer first = StopJoining();
  if (!msg.Success()) {
    mSavedPlayers.clear();
    ReportResult(nullptr);
    return 0;
  }
  if (mReadding) {
    ReaddPlayers(first);
  } else {
    FinishFirstJoin(first);
  }
  controllers::AssignUSBMics();
  Export(SessionReadyCompleteMsg(first.user->UserNum()));
  return 0;
}

void SessionMgr::FinishFirstJoin(const SavePlayer& first) {
  first.user->SetControllerType(first.controllerType);
  ClaimPad(first.user);
  if (ModeHas("is_tour")) UpdateDuviLeader();
  ReportResult(first.user);
}

void SessionMgr::ReaddPlayers(const SavePlayer& first) {
  first.Restore();
  for (const SavePlayer& other : std::exchange(mSavedPlayers, {})) {
    TheNetSession->AddLocalPlayer(other.user->UserNum());
    other.Restore();
  }
  ChooseLeader(*first.user);
  TheFrontEnd->RefreshLobby();
}

DataNode SessionMgr::OnAddPlayerResult(const AddPlayerResultMsg& msg) {
  if (!mJoining) return DataNode::Unhandled();
  DuviUser* user = StopJoining().user;
  if (!msg.Accepted() && !TheNetSession->HasPlayer(user->UserNum())) ReleasePad(user->UserNum());
  ReportResult(msg.Accepted() ? user : nullptr);
  return 0;
}

DataNode SessionMgr::OnSigninChanged(const SigninChangedMsg& msg) {
  if (!mJoining) return DataNode::Unhandled();
  const auto changed = [&](const SavePlayer& each) {
    return HasPadIn(each.user, msg.ChangedMask());
  };
  if (changed(*mJoining)) {
    StopJoining();
    mSavedPlayers.clear();
    TheNetSession->Clear();
  } else {
    std::erase_if(mSavedPlayers, changed);
  }
  return 0;
}

// Leaving

void SessionMgr::RemoveLocalPlayer(int player) {
  const bool wasLeader = mLeaderNum != kNoLeader && player == mLeaderNum;
  const bool wasHost = player == TheNetSession->GetLocalHost();
  if (wasLeader || wasHost) mMatchmaker->CancelFind();
  ReleasePad(player);

  if (!wasHost) {
    if (wasLeader) ClearLeaderNum();
    TheNetSession->RemoveLocalPlayer(player);
  } else if (TheNetSession->NumLocalPlayers() <= 1 || TheFrontEnd->HasEvent()) {
    TheNetSession->Clear();
  } else {
    RemakeSessionWithout(player);
  }
  controllers::AssignUSBMics();
}

std::vector<SessionMgr::SavePlayer> SessionMgr::SaveOthers(int host) const {
  std::vector<SavePlayer> others;
  for (const User* local : TheNetSession->GetLocalPlayers()) {
    if (local->UserNum() == host) continue;
    DuviUser* user = TheDuviUserMgr->GetDuviUser(local->UserNum());
    others.push_back(
        {user, user->GetControllerType(), ShareChar(user->GetChar()), user->GetSlot()});
  }
  return others;
}

void SessionMgr::RemakeSessionWithout(int host) {
  std::vector<SavePlayer> others = SaveOthers(host);
  const auto mayHost = [](const SavePlayer& each) {
    return !ModeHas("guest_not_first") || !ThePlatformMgr->IsUserAGuest(each.user);
  };
  auto next = std::ranges::find_if(others, mayHost);
  if (next == others.end()) return TheNetSession->Clear();

  const auto leader = std::ranges::find(others, GetLeaderUser(), &SavePlayer::user);
  if (leader != others.end() && !ModeHas("is_tour")) next = leader;
  const SavePlayer first = *next;
  others.erase(next);

  // Clearing the session resets its users, whose characters would have to load again.
  if (TheCharCache) {
    TheCharCache->SavedPlayers() = {first.user->UserNum()};
    for (const SavePlayer& other : others) {
      TheCharCache->SavedPlayers().push_back(other.user->UserNum());
    }
  }
  mSavedPlayers = std::move(others);
  MakeSessionFor(first, true);
  if (TheCharCache) TheCharCache->SavedPlayers().clear();
}

// The leader

DuviUser* SessionMgr::GetLeaderUser() const { return TheDuviUserMgr->GetDuviUser(mLeaderNum); }

bool SessionMgr::IsLeaderLocal() const { return TheNetSession->HasLocalPlayer(mLeaderNum); }

bool SessionMgr::IsLeadingMachine(uint32_t machine) const {
  return TheNetSession->HasPlayer(mLeaderNum) ? TheNetSession->IsPlayerOf(mLeaderNum, machine)
                                              : TheNetSession->IsHostMachine(machine);
}

void SessionMgr::SetLeaderNum(int player) {
  if (!TheDuviUserMgr->GetDuviUser(player)) player = kNoLeader;
  if (player == mLeaderNum) return;
  Export(LocalLeaderChangedMsg(mLeaderNum, player));
  mLeaderNum = player;
}

void SessionMgr::ChooseLeader(const DuviUser& host) {
  if (ModeHas("is_tour")) {
    UpdateDuviLeader();
  } else {
    SetLeaderNum(host.UserNum());
  }
}

void SessionMgr::UpdateDuviLeader() {
  if (!ModeHas("is_tour") || !ModeHas("choose_leader_from_duvi")) return;
  if (TheNetSession->Disabled() || !TheNetSession->IsLocal()) return;
  if (!TheNetSession->HasPlayer(mLeaderNum)) SetLeaderNum(TheNetSession->GetLocalHost());
}
