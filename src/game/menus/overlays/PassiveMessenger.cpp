#include "game/menus/overlays/PassiveMessenger.h"

#include <array>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/Locale.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/overlays/PassiveMessagesPanel.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"

PassiveMessenger* ThePassiveMessenger = nullptr;

namespace {

constexpr float kBroadcastPauseMs = 30'000;

void Queue(std::string_view text) {
  auto* panel = ObjectDir::sMainDir->Find<PassiveMessagesPanel>("passive_messages_panel");
  if (panel) panel->QueueMessage(text);
}

/// Whether the current screen passes the test, or the one on the other side of a transition.
template <class Test>
bool IsNearScreen(Test test) {
  const UIScreen* current = TheUI->CurrentScreen();
  const UIScreen* other = TheUI->TransitionScreen();
  return (current && test(*current)) || (other && test(*other));
}

/// The way into the lobby counts: whoever is met there has been there all along.
bool IsAtLobby(const UIScreen& screen) {
  return screen.ClassName() == "MatchmakingScreen" || screen.Name() == "finding_screen";
}

void QueueSessionChange(Symbol token, int player) {
  // A disabled session is one that this machine has left.
  if (TheNetSession->Disabled() || TheNetSession->GetState() != NetSession::kIdle) return;
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(player);
  if (!user || TheGameMode->Rules().isH2HArrangement || IsNearScreen(IsAtLobby)) return;
  Queue(MakeString(Localize(token), user->UserName()));
}

}  // namespace

void ReadyForTourMsg::Dispatch() {
  static constexpr std::array kTokens{"passive_message_ready_world_tour",
                                      "passive_message_ready_set_challenges",
                                      "passive_message_ready_battle_of_the_bands"};
  if (IsNearScreen([](auto& screen) { return screen.Name() == "tour_waiting_screen"; })) return;
  const bool known = state >= kNetUIFirstReady && state <= kNetUILastReady;
  Queue(known ? MakeString(Localize(kTokens[state - kNetUIFirstReady]), name) : String());
}

PassiveMessenger::PassiveMessenger() { ThePassiveMessenger = this; }

PassiveMessenger::~PassiveMessenger() { ThePassiveMessenger = nullptr; }

DataNode PassiveMessenger::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PassiveMessenger> kMessages{
      {"broadcast_ready_for_tour_msg", &PassiveMessenger::BroadcastReadyForTourMsg},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void PassiveMessenger::Poll() {
  if (mSinceBroadcast.Running() && mSinceBroadcast.Ms() >= kBroadcastPauseMs) {
    mSinceBroadcast.Stop();
  }
  if (ThePlatformMgr->InviteReceived()) TriggerGameInviteReceivedMsg();
}

void PassiveMessenger::TriggerMemberJoinFailedMsg() {
  Queue(Localize("passive_message_member_join_failed"));
}

void PassiveMessenger::TriggerAutoJoinFailedMsg() {
  Queue(Localize("passive_message_auto_join_failed"));
}

void PassiveMessenger::TriggerGameInviteReceivedMsg() {
  Queue(Localize("passive_message_game_invite_received"));
}

void PassiveMessenger::ProcessNewRemotePlayerMsg(const NewRemotePlayerMsg& msg) {
  QueueSessionChange("passive_message_new_remote_user", msg.PlayerNum());
}

void PassiveMessenger::ProcessRemotePlayerLeftMsg(const RemotePlayerLeftMsg& msg) {
  QueueSessionChange("passive_message_remote_user_left", msg.PlayerNum());
}

void PassiveMessenger::BroadcastReadyForTourMsg() {
  const DuviUserMgr::Users users = TheDuviUserMgr->GetLocalParticipants();
  if (mSinceBroadcast.Running() || users.empty()) return;
  const NetUIState state = TheNetSync->GetUIState();
  if (state == kNetUIDisabled) return;
  TheNetSession->SendMsgToAll(ReadyForTourMsg(state, users.front()->UserName()));
  mSinceBroadcast.Restart();
}
