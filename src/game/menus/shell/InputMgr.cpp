#include "game/menus/shell/InputMgr.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/PadKinds.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"

InputMgr* TheInputMgr = nullptr;

namespace {

constexpr int kNoUser = JoypadData::kNonUser;
/// A strum bar that springs back can close its other contact this soon.
constexpr float kStrumBounceMs = 50;
/// How long a band plays on before it has noticed a pause.
constexpr float kSettlingMs = 1000;

bool IsJukebox() { return TheGameMode->Rules().isJukebox; }

bool UIAgrees(Symbol question) { return TheUI->Handle(Message(question), false).Bool(); }

bool IsSpare(int pad, ControllerType type) {
  const JoypadData* data = JoypadGetPadData(pad);
  return data && data->IsConnected() && PadCanStandIn(pad, type);
}

}  // namespace

void InputMgr::Init() { TheInputMgr = new InputMgr(*TheDuviUserMgr, TheDuviUI); }

void InputMgr::Terminate() { delete std::exchange(TheInputMgr, nullptr); }

InputMgr::InputMgr(DuviUserMgr& users, DuviUI* ui) : mUsers(users), mUI(ui) {
  SetName("input_mgr", ObjectDir::sMainDir);
  TheNetSession->AddSink(this, SessionBusyMsg::kType);
}

DataNode InputMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<InputMgr> kMessages{
      {JoypadConnectionMsg::kType, &InputMgr::OnJoypadConnect},
      {ButtonDownMsg::kType, &InputMgr::OnButtonDown},
      {ButtonUpMsg::kType, &InputMgr::OnButtonUp},
      {SessionBusyMsg::kType, &InputMgr::OnSessionBusy},
      {"has_user", [](InputMgr& self) { return self.GetUser() != nullptr; }},
      {"get_user", &InputMgr::GetUser},
      {"reset", &InputMgr::Reset},
      {"set_limit", &InputMgr::SetLimit},
      {"set_user", &InputMgr::SetUser},
      {"clear_user", [](InputMgr& self) { self.SetUser(nullptr); }},
      {"check_controllers", [](InputMgr& self) { return self.CheckControllers(false); }},
      {"network_busy", &InputMgr::mNetworkBusy},
      {"let_others_settle", &InputMgr::LetOthersSettle},
      {"allow_remote_exit", &InputMgr::AllowRemoteExit},
  };
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}

void InputMgr::Reset() {
  mLimit = kInputLimitNone;
  mUser = nullptr;
  ExportStatusChangedMsg();
}

void InputMgr::SetLimit(InputLimitType limit) {
  mLimit = limit;
  CheckControllers(false);
  ExportStatusChangedMsg();
}

void InputMgr::SetUser(DuviUser* user) {
  mUser = user;
  CheckControllers(false);
  ExportStatusChangedMsg();
}

DataNode InputMgr::OnJoypadConnect() {
  ExportStatusChangedMsg();
  CheckControllers(false);
  return DataNode::Unhandled();
}

bool InputMgr::OnSessionBusy() {
  mNetworkBusy = TheNetSession->IsBusy();
  return true;
}

void InputMgr::LetOthersSettle(int pad) {
  mPausingPad = pad;
  mSincePause.Restart();
}

bool InputMgr::IsStillPlaying(const ButtonDownMsg& msg) const {
  return mSincePause.Running() && mSincePause.Ms() < kSettlingMs && msg.PadNum() != mPausingPad &&
         msg.Action() != kActionStart;
}

DuviUser* InputMgr::LeaderAtKeyboard(const ButtonMsg& msg) const {
  if (msg.PadNum() != JoypadKeyboardPad() || mUsers.IsParticipating(msg.UserNum())) return nullptr;
  DuviUser* leader = mUser;
  if (!leader) leader = TheSessionMgr->GetLeaderUser();
  if (leader && leader->IsLocalPlayer()) return leader;
  const DuviUserMgr::Users players = mUsers.GetLocalParticipants();
  return players.empty() ? nullptr : players.front();
}

DataNode InputMgr::OnButtonDown(const ButtonDownMsg& msg) {
  if (IsStillPlaying(msg)) return 0;
  const DuviUser* leader = IsLimited() ? LeaderAtKeyboard(msg) : nullptr;
  if (leader && leader->UserNum() != msg.UserNum()) {
    return TheUI->Handle(ButtonDownMsg(leader->UserNum(), msg.Button(), msg.Action(), msg.PadNum()),
                         false);
  }
  if (mNetworkBusy && !UIAgrees("allow_input_while_network_busy")) return 0;
  if (IsRemoteExit(msg)) {
    mUI->TriggerEvent("remote_exit");
    return 0;
  }
  const bool isBare = msg.UserNum() == kNoUser && !mInvalidMessageSink;
  if (isBare && !IsLimited() && !HasEvent()) return OnBarePadDown(msg);
  if (!AllowInput(msg.UserNum())) return IsAllowedNonLeaderOption(msg) ? DataNode::Unhandled() : 0;
  if (msg.UserNum() == kNoUser && mInvalidMessageSink && !HasEvent()) {
    return mInvalidMessageSink->Handle(msg, false);
  }
  return IsDoubleStrum(msg.Button(), msg.UserNum()) ? 1 : DataNode::Unhandled();
}

/// The press comes round again for the user that the pad gets.
DataNode InputMgr::OnBarePadDown(const ButtonDownMsg& msg) const {
  if (const DuviUser* user = GiveUserTo(msg.PadNum())) {
    TheUI->Handle(ButtonDownMsg(user->UserNum(), msg.Button(), msg.Action(), msg.PadNum()), false);
  }
  return 0;
}

DuviUser* InputMgr::GiveUserTo(int pad) const {
  if (DuviUser* user = mUsers.GetDuviUser(JoypadGetUserFromPadNum(pad))) return user;
  DuviUserMgr::Users idle = mUsers.GetDuviUsers(kUserLocal | kUserNotParticipating);
  if (idle.empty()) return nullptr;
  std::ranges::stable_partition(idle, std::not_fn(&DuviUser::IsJoypadConnected));
  JoypadAssociateUserAndPad(idle.front()->UserNum(), pad);
  return idle.front();
}

DataNode InputMgr::OnButtonUp(const ButtonUpMsg& msg) {
  if (mNetworkBusy || !AllowInput(msg.UserNum())) return 0;
  if (msg.UserNum() == kNoUser && mInvalidMessageSink) {
    return mInvalidMessageSink->Handle(msg, false);
  }
  return DataNode::Unhandled();
}

bool InputMgr::HasEvent() const { return mUI && mUI->HasEvent(); }

bool InputMgr::IsRemoteExit(const ButtonDownMsg& msg) const {
  return msg.Action() == kActionCancel && mUI && !TheUI->InTransition() &&
         !TheUI->InComponentSelect() && AllowRemoteExit() && mUsers.IsParticipating(msg.UserNum());
}

bool InputMgr::IsAllowedNonLeaderOption(const ButtonDownMsg& msg) const {
  if (msg.Action() != kActionOption && msg.Action() != kActionAltOption) return false;
  if (mLimit != kInputLimitLeader || TheUI->InTransition()) return false;
  const DuviUser* user = mUsers.GetDuviUser(msg.UserNum());
  return user && user->IsParticipating() && user->IsLocalPlayer() &&
         UIAgrees("allow_non_leader_option_button_down");
}

bool InputMgr::AllowInput(int userNum) const {
  if (mUI && mUI->IsBlockingTransition()) return false;
  if (HasEvent() || IsJukebox()) return true;
  const DuviUser* user = mUsers.GetDuviUser(userNum);
  if (!user) return mInvalidMessageSink != nullptr;
  if (mUser) return user == mUser;
  return mLimit == kInputLimitNone || AllowInSession(*user);
}

bool InputMgr::AllowInSession(const DuviUser& user) const {
  if (!user.IsParticipating() || !user.IsLocalPlayer()) return false;
  if (mLimit != kInputLimitLeader) return mLimit == kInputLimitLocalParticipants;
  const DuviUser* leader = TheSessionMgr->GetLeaderUser();
  return !leader || leader->IsLocalPlayer();
}

bool InputMgr::AllowRemoteExit() const {
  if (HasEvent() || !TheNetSync || !TheNetSync->IsEnabled()) return false;
  return mUser ? !mUser->IsLocalPlayer()
               : mLimit == kInputLimitLeader && !TheSessionMgr->IsLeaderLocal();
}

bool InputMgr::IsDoubleStrum(JoypadButton button, int userNum) {
  if (!mUsers.GetDuviUser(userNum) || (button != kPadUp && button != kPadDown)) return false;
  Timer& sinceLast = mSinceStrum[userNum];
  const bool bounced = sinceLast.Running() && sinceLast.Ms() < kStrumBounceMs;
  sinceLast.Restart();
  return bounced;
}

bool InputMgr::IsActiveAndConnected(ControllerType type) const {
  return std::ranges::any_of(mUsers.GetLocalDuviUsers(), [&](const DuviUser* user) {
    return HasValidController(*user, type) && MayDrive(*user);
  });
}

bool InputMgr::MayDrive(const DuviUser& user) const {
  if (HasEvent() || IsJukebox()) return true;
  if (mUser) return &user == mUser || (user.IsParticipating() && AllowRemoteExit());
  return mLimit == kInputLimitNone || AllowRemoteExit() || AllowInSession(user);
}

bool InputMgr::HasValidController(const DuviUser& user, ControllerType type) const {
  if (!IsLimited() || HasEvent()) return user.ConnectedControllerType() == type;
  const ControllerType assigned = user.GetControllerType();
  if ((assigned != kControllerNone && assigned != type) || !user.IsJoypadConnected()) return false;
  return type == kControllerNone || user.ConnectedControllerType() == type;
}

bool InputMgr::CheckControllers(bool fix) {
  if (!IsLimited()) return true;
  const bool onlyLocked = mUser && mUser->IsLocalPlayer();
  for (const DuviUser* user :
       onlyLocked ? DuviUserMgr::Users{mUser} : mUsers.GetLocalParticipants()) {
    const ControllerType type = user->GetControllerType();
    if (fix && !HasEvent()) RepairController(*user);
    if (HasValidController(*user, type)) continue;
    // What a singer plays is the microphone, which has an event of its own.
    if (type == kControllerVocals && user->IsJoypadConnected()) continue;
    ReportLostPad(*user);
    return false;
  }
  return true;
}

void InputMgr::RepairController(const DuviUser& user) const {
  const ControllerType type = user.GetControllerType();
  if (user.IsJoypadConnected() && user.ConnectedControllerType() == type) return;
  if (!user.IsParticipating() || user.IsWiiRemoteController()) return;

  bool anyRemoteSeat = false;
  for (const DuviUser* other : mUsers.GetDuviUsers()) {
    const bool needsIt = other->IsLocalPlayer() && other->GetControllerType() == type;
    anyRemoteSeat |= !other->IsLocalPlayer();
    if (!needsIt && IsSpare(JoypadGetUsersPadNum(other->UserNum()), type)) {
      return JoypadSwapUsers(user.UserNum(), other->UserNum());
    }
  }
  // A remote player's seat has pushed some pad here out of its user.
  for (int pad = 0; anyRemoteSeat && pad < kNumJoypads; ++pad) {
    if (JoypadGetUserFromPadNum(pad) == kNoUser && IsSpare(pad, type)) {
      return JoypadSwapPads(user.GetPadNum(), pad);
    }
  }
}

void InputMgr::ReportLostPad(const DuviUser& user) const {
  if (!mUI || mUI->CurrentEvent() == "pad_lost" || IsJukebox()) return;
  const int pad = user.GetPadNum();
  mUI->TriggerEvent("pad_lost",
                    Message("init", ThePlatformMgr->GetName(pad), pad, user.GetControllerSym()));
}
