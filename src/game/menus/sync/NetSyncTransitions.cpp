// Changing screens together.

#include <algorithm>

#include "engine/obj/ObjDirItr.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIScreen.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/sync/NetSync.h"
#include "game/menus/sync/ScreenMessages.h"
#include "game/net/Net.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncStore.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

bool HasLeader() { return TheSessionMgr->GetLeaderNum() != SessionMgr::kNoLeader; }

bool AnswersYes(Vtn::Object* object, const Message& question) {
  return object && object->Handle(question, false).Bool();
}

bool IsLoadingPanelUp() {
  const UIPanel* panel = ObjectDir::sMainDir->Find<UIPanel>("meta_loading", false);
  return panel && panel->IsUp();
}

/// The others rely on what was chosen here on the way to them.
bool MayBeLedTo(const UIScreen& screen) {
  const auto allowed = SystemConfig("net", "session", "remote_screens")->Nodes(1);
  return std::ranges::count(allowed, DataNode(Symbol(screen.Name()))) > 0;
}

/// Whether the player has turned to a page from which the band takes them along.
bool IsNearBand() {
  UIScreen* screen = TheUI->InTransition() ? TheUI->TransitionScreen() : TheUI->CurrentScreen();
  return AnswersYes(screen, Message("is_near_band"));
}

bool IsNewScreenLoaded() {
  UIScreen* oldScreen = TheUI->CurrentScreen();
  const UIScreen* newScreen = TheUI->TransitionScreen();
  return !(oldScreen && oldScreen->Exiting()) && (!newScreen || newScreen->IsLoaded());
}

}  // namespace

void NetSync::Poll() {
  if (TheUI->InTransition()) {
    if (OwesReport(kWaitForLoad) && IsNewScreenLoaded()) SendNetTransitionComplete();
  } else if (mDestination && TheUI->CurrentScreen()) {
    const bool started = AttemptTransition(mDestination, mDestinationDepth);
    if (started && !TheSessionMgr->IsLeaderLocal()) StartNetWaiting(kWaitForLoad, false);
  }
}

// Requests

std::optional<DataNode> NetSync::Decline(bool knownToUI, bool forced) const {
  if (!mIntercepts) return DataNode::Unhandled();
  if (mUIDisabled && !IsBlockingEvent(TheFrontEnd->CurrentEvent())) return 0;

  const bool followsLeader = HasLeader() && (forced || IsEnabled());
  if (!followsLeader && knownToUI) return DataNode::Unhandled();
  // A follower's screens change only at the leader's word.
  if (followsLeader && !TheSessionMgr->IsLeaderLocal()) return 1;
  return std::nullopt;
}

void NetSync::Lead(const StartTransitionMsg& request, DataArray* msg, bool knownToUI) {
  if (knownToUI) {
    ScopedValue handingBack(mIntercepts, false);
    TheUI->Handle(msg, false);
  } else {
    request.Start(StartTransitionMsg::RequestedScreen(msg));
  }
  if (!TheSessionMgr->IsLeaderLocal() || !IsEnabled()) return;
  if (!TheUI->InTransition() && !request.IsForced()) return;
  SendTransitionMsg(request);
  StartNetWaiting(request.Wait(), request.IsForced());
}

void NetSync::SendTransitionMsg(const StartTransitionMsg& msg) {
  // The new screen is to find the state that the old one left.
  TheSyncStore->Poll();
  TheNetSession->SendMsgToAll(msg);
}

void NetSync::HandleNetTransitionMsg(const StartTransitionMsg& msg) {
  if (mUIDisabled) return;
  const bool joinsLate = !IsEnabled() && IsNearBand();
  if (msg.IsForced() || joinsLate) Enable();
  if (!IsEnabled()) return;

  UIScreen* screen = msg.GetScreen();
  if (!screen && (msg.NeedsScreen() || !msg.screenName.empty())) {
    return Warn("%s names no screen of this machine: \"%s\"", msg.Name(), msg.screenName);
  }
  if (screen && !MayBeLedTo(*screen)) {
    return Warn("%s names a screen that is not the session's: %s", msg.Name(), screen->Name());
  }
  if (joinsLate && screen) {
    SyncScreen(screen, 0);
  } else {
    msg.Start(screen);
  }
  // What holds a forced transition up must not wait for the others itself.
  if (!mDestination) StartNetWaiting(msg.Wait(), false);
}

// Transitions that the UI does not know

void NetSync::SyncScreen(UIScreen* screen, int depth) {
  if (mDestination) return;
  Enable();
  AttemptTransition(screen, depth);
}

void NetSync::ForceResetScreen(UIScreen* screen) {
  TheUI->ResetScreen(screen);
  TheUI->Poll();
}

bool NetSync::DisableAndGoto(UIScreen* screen) {
  mIntercepts = true;
  mWaits.fill(kNotWaiting);
  mUIDisabled = true;
  Disable();
  return AttemptTransition(screen, 1);
}

bool NetSync::AttemptTransition(UIScreen* screen, int depth) {
  mForcedTransition = true;
  if (TheUI->InTransition() || TheUI->InComponentSelect() ||
      IsBlockingEvent(TheFrontEnd->CurrentEvent())) {
    mDestination = screen;
    mDestinationDepth = depth;
    return false;
  }
  mDestination = nullptr;
  if (Orbhall) Orbhall->FailAllOutstandingCalls();

  const bool wantsPushed = depth != 0 && !IsLoadingPanelUp();
  const bool isPushed = TheUI->CurrentScreen() != TheUI->BottomScreen();
  if (wantsPushed == isPushed) {
    TheUI->GotoScreen(screen);
  } else if (wantsPushed) {
    TheUI->PushScreen(screen);
  } else {
    TheUI->PopScreen(screen);
  }
  return true;
}

bool NetSync::IsBlockingEvent(Symbol event) const {
  if (mSessionBusy) return true;
  if (event.Null()) return AnswersYes(TheUI->CurrentScreen(), Message("block_null_event"));

  const Message question("block_event", event);
  for (UIPanel* panel : ObjDirItr<UIPanel>(ObjectDir::sMainDir, true)) {
    if (panel->IsUp() && AnswersYes(panel, question)) return true;
  }
  return AnswersYes(TheUI->CurrentScreen(), question);
}

// Waiting for each other

bool NetSync::IsBlockingTransition() const {
  return std::ranges::count(mWaits, kNotWaiting) != kMaxPlayers;
}

void NetSync::SetWaiting(int player, WaitType type) {
  if (player >= 0 && player < kMaxPlayers) mWaits[player] = type;
}

void NetSync::StartNetWaiting(WaitType type, bool force) {
  const bool anyElsewhere = TheNetSession->NumPlayers() > TheNetSession->NumLocalPlayers();
  if (!anyElsewhere) return;
  for (int player = 0; player < kMaxPlayers; ++player) {
    const bool follows = force || TheDuviUserMgr->GetDuviUser(player)->NetSynchronized();
    mWaits[player] = TheNetSession->HasPlayer(player) && follows ? type : kNotWaiting;
  }
}

bool NetSync::OwesReport(WaitType type) const {
  for (int player = 0; player < kMaxPlayers; ++player) {
    if (mWaits[player] == type && TheNetSession->HasLocalPlayer(player)) return true;
  }
  return false;
}

DataNode NetSync::OnTransitionComplete() {
  if (IsEnabled() && OwesReport(kWaitForComplete)) SendNetTransitionComplete();
  if (!mDestination) mForcedTransition = false;
  return DataNode::Unhandled();
}

void NetSync::SendNetTransitionComplete() {
  std::vector<int> players;
  for (int player = 0; player < kMaxPlayers; ++player) {
    if (!TheNetSession->HasLocalPlayer(player)) continue;
    mWaits[player] = kNotWaiting;
    players.push_back(player);
  }
  const int leader = TheSessionMgr->GetLeaderNum();
  if (TheNetSession->HasRemotePlayer(leader)) {
    TheNetSession->SendMsg(leader, LocalTransitionCompleteMsg(std::move(players)));
  } else if (TheSessionMgr->IsLeaderLocal() && !IsBlockingTransition()) {
    TheNetSession->SendMsgToAll(AllTransitionCompleteMsg());
  }
}

void NetSync::OnLocalTransitionComplete(std::span<const int> players) {
  for (const int player : players) SetWaiting(player, kNotWaiting);
  CheckNetAllComplete();
}

// This and the next poll the UI, so that the held screen is entered in this very frame.
void NetSync::CheckNetAllComplete() {
  if (TellIfAllComplete()) TheUI->Poll();
}

bool NetSync::TellIfAllComplete() {
  if (IsBlockingTransition()) return false;
  TheNetSession->SendMsgToAll(AllTransitionCompleteMsg());
  return true;
}

void NetSync::OnAllTransitionComplete() {
  if (HasLeader()) mWaits.fill(kNotWaiting);
  TheUI->Poll();
}
