#include "game/menus/lobby/SessionFindingPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/band/characters/CharData.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/Net.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/session/NetSession.h"

namespace {

Symbol PresenceOfRefusal(int refusal) {
  switch (refusal) {
    case GameConfig::kRefuseJoiningClosed:
    case GameConfig::kRefusePrivate:
      return "finding_presence_no_joining_allowed";
    case GameConfig::kRefuseNotMember:
      return "finding_presence_not_duvi_member";
    case GameConfig::kRefuseNoRoom:
      return TheGameMode->Rules().isDuviArrangement ? "finding_presence_duvi_instrument_mismatch"
                                                    : "finding_presence_h2h_instrument_mismatch";
    default:
      return {};
  }
}

Symbol PresenceOfFailure(const JoinResultMsg& result) {
  switch (result.Error()) {
    case kJoinNotHost:
    case kJoinHostBusy:
    case kJoinTimedOut:
    case kJoinAlreadyInSession:
    case kJoinSessionFailed:
      return "finding_presence_cannot_connect";
    case kJoinNoRoom:
      return "finding_presence_no_room";
    case kJoinModeMismatch:
      return "finding_presence_wrong_mode";
    case kJoinRefusedByGame:
      return PresenceOfRefusal(result.CustomError());
    default:
      return {};
  }
}

}  // namespace

SessionFindingPanel::SessionFindingPanel() = default;

SessionFindingPanel::~SessionFindingPanel() = default;

DataNode SessionFindingPanel::Handle(DataArray* msg, bool warn) {
  using Self = SessionFindingPanel;
  static const MessageTable<Self> kMessages{
      {"set_joining_user", &Self::SetJoiningUser},
      {AddLocalUserResultMsg::kType, &Self::OnSessionBuilt},
      {JoinResultMsg::kType, &Self::OnJoinResult},
      {ProcessedJoinRequestMsg::kType, &Self::OnProcessedJoinRequest},
      {"start_building_session", &Self::StartBuildingSession},
      {"set_joining_presence", [](Self& self) { self.SetPresence("finding_presence_joining"); }},
      {"set_joining_pads_from_session", &Self::SetJoiningPadsFromSession},
      {"set_session_mgr_auto_join_candidates", &Self::SetSessionMgrAutoJoinCandidates},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void SessionFindingPanel::Enter() {
  UIPanel::Enter();
  TheSessionMgr->AddSink(this, AddLocalUserResultMsg::kType);
  TheNetSession->AddSink(this, JoinResultMsg::kType);
  TheNetSession->AddSink(this, ProcessedJoinRequestMsg::kType);
  Tell("check_disconnect");
  if (TheNetSync->IsUIDisabled()) return;
  TheNetSession->Disabled() ? StartBuildingSession() : StartSearching();
}

void SessionFindingPanel::Exit() {
  mUser = nullptr;
  mPads.clear();
  TheSessionMgr->GetMatchmaker().CancelFind();
  TheSessionMgr->RemoveSink(this);
  TheNetSession->RemoveSink(this);
  UIPanel::Exit();
}

void SessionFindingPanel::SetJoiningUser(DuviUser* user) {
  mUser = user;
  mChar = user ? ShareChar(user->GetChar()) : nullptr;
  mPart = user ? user->GetTrackType() : kTrackNone;
}

void SessionFindingPanel::SetJoiningPadsFromSession() {
  mPads.clear();
  for (const DuviUser* user : TheDuviUserMgr->GetLocalParticipants()) {
    mPads.push_back(user->GetPadNum());
  }
}

void SessionFindingPanel::SetSessionMgrAutoJoinCandidates() const {
  std::vector<int> pads = mPads;
  if (mUser) std::erase(pads, mUser->GetPadNum());
  TheSessionMgr->SetPossibleAutoJoinPads(pads);
}

void SessionFindingPanel::StartBuildingSession() {
  if (!mUser) return Tell("exit_due_to_error");
  const ControllerType instrument = mUser->ConnectedControllerType();
  const bool privileged =
      ThePlatformMgr->UserHasOnlinePrivilege(mUser) && !ThePlatformMgr->IsUserAGuest(mUser);
  if (privileged && instrument != kControllerNone) {
    SetPresence("finding_presence_searching");
    if (instrument != TrackTypeToControllerType(mPart))
      mPart = ControllerTypeToTrackType(instrument);
    return TheSessionMgr->AddLocalUser(mUser);
  }
  if (!Asks("manual_retry")) return Tell("exit_due_to_error");
  SetPresence(instrument == kControllerNone ? "finding_presence_no_instrument"
                                            : "finding_presence_no_multiplayer_privilege");
  Tell("enable_retry");
}

void SessionFindingPanel::OnSessionBuilt(bool success) {
  if (!success || !mUser) return Tell("exit_due_to_error");
  TheDuviUserMgr->SetSlot(mUser->UserNum(), 0);
  if (Asks("save_user_settings")) {
    mUser->SetChar(mChar.get(), true);
    mUser->SetTrackType(mPart);
  }
  Asks("join_invited_session") ? JoinInvite() : StartSearching();
}

void SessionFindingPanel::StartSearching() {
  SetPresence("finding_presence_searching");
  TheSessionMgr->GetMatchmaker().UpdateMatchmakingSettings();
  TheSessionMgr->GetMatchmaker().FindPlayers(false, Asks("force_non_leader"));
}

void SessionFindingPanel::JoinInvite() {
  TheSessionMgr->GetMatchmaker().UpdateMatchmakingSettings();
  TheNetSession->Join(TheNet->GetSearcher()->GetLastInviteResult());
  Tell("matchmaker_update");
}

void SessionFindingPanel::OnJoinResult(const JoinResultMsg& msg) {
  if (msg.Error() == kJoinSuccess) {
    SetPresence("finding_presence_success");
    if (!Asks("advance_when_joined")) Tell("advance");
  } else if (Asks("manual_retry")) {
    SetPresence(PresenceOfFailure(msg));
    Tell("enable_retry");
  }
}

void SessionFindingPanel::OnProcessedJoinRequest(bool accepted) {
  if (accepted && Asks("advance_when_joined")) Tell("advance");
}
