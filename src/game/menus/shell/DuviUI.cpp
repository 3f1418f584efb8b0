#include "game/menus/shell/DuviUI.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/Timer.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIScreen.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/overlays/ContentLoadingPanel.h"
#include "game/menus/overlays/EventDialogPanel.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/overlays/NetworkBusyPanel.h"
#include "game/menus/overlays/PassiveMessagesPanel.h"
#include "game/menus/overlays/PassiveMessenger.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/songselect/SongOfferProvider.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/Net.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/session/NetSession.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "game/play/session/Game.h"

DuviUI* TheDuviUI = nullptr;

namespace {

template <class Panel>
Panel* FindOverlay(std::string_view name) {
  Panel* panel = ObjectDir::sMainDir->Find<Panel>(name);
  if (panel) panel->CheckIsLoaded();
  return panel;
}

bool IsUpOrExiting(UIPanel* panel) { return panel && (panel->IsUp() || panel->Exiting()); }

/// On the screens between the choice of songs and the end of the set.
bool IsSetUnderWay() {
  const UIScreen* screen = TheUI->InTransition() ? TheUI->TransitionScreen() : nullptr;
  if (!screen) screen = TheUI->CurrentScreen();
  return screen && screen->FindProperty("sees_set_out").value_or(0).Bool();
}

/// How long the others may take to fall silent for a machine that has lost the session.
constexpr int64_t kSettlingMs = 30'000;

/// A screen that has no handler for the question has no objection.
bool ScreenAgrees(UIScreen& screen, DataArray* question) {
  const DataNode answer = screen.HandleType(question);
  return answer.IsUnhandled() || answer.Bool();
}

}  // namespace

void DuviUI::Init() { TheDuviUI = new DuviUI; }

void DuviUI::Terminate() { delete std::exchange(TheDuviUI, nullptr); }

DuviUI::DuviUI() {
  SetName("duvi_ui", ObjectDir::sMainDir);
  SetTypeDef(SystemConfig("ui", "duvi_ui"));
  TheFrontEnd = this;
  TheNetSession->AddSink(this, BecameHostMsg::kType);
  TheNetSession->AddSink(this, NewRemotePlayerMsg::kType);
  TheNetSession->AddSink(this, RemotePlayerLeftMsg::kType);
  TheNetSession->AddSink(this, ProcessedJoinRequestMsg::kType);
  TheNet->GetSearcher()->AddSink(this, "invite_accepted");
  ThePlatformMgr->AddSink(this, ConnectionStatusChangedMsg::kType);
  ThePlatformMgr->AddSink(this, DiskErrorMsg::kType);
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
}

DataNode DuviUI::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviUI> kMessages{
      {"trigger_event",
       [](DuviUI& self, Symbol event, std::optional<DataArrayPtr> init) {
         self.TriggerEvent(event, init.value_or(nullptr));
         return true;
       }},
      {"dismiss_event", &DuviUI::DismissEvent},
      {"has_event", &DuviUI::HasEvent},
      {"current_event", &DuviUI::CurrentEvent},
      {"hide_event", &DuviUI::HideEvent},
      {"trigger_disband_if_necessary",
       [](DuviUI& self, bool leaderLeft) { self.TriggerDisbandIfNecessary(leaderLeft, false); }},
      {"reset_disband", &DuviUI::ResetDisband},
      {"content_file_read_failed", &DuviUI::OnContentFileReadFailed},
      {UITransitionCompleteMsg::kType, &DuviUI::OnTransitionComplete},
      {BecameHostMsg::kType, &DuviUI::OnBecameHost},
      {NewRemotePlayerMsg::kType, &DuviUI::OnNewRemotePlayer},
      {RemotePlayerLeftMsg::kType, &DuviUI::OnRemotePlayerLeft},
      {ProcessedJoinRequestMsg::kType, [](DuviUI&) {}},
      {"invite_accepted", &DuviUI::OnInviteAccepted},
      {ConnectionStatusChangedMsg::kType, &DuviUI::OnConnectionStatusChanged},
      {DiskErrorMsg::kType, &DuviUI::OnDiskError},
      {SigninChangedMsg::kType, &DuviUI::OnSigninChanged},
  };
  DataNode result = kMessages.Dispatch<Vtn::Object>(*this, msg, false);
  if (result.IsUnhandled() && TheNetSync) result = TheNetSync->Handle(msg, false);
  if (result.IsUnhandled() && TheInputMgr) result = TheInputMgr->Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

bool DuviUI::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviUI> kProperties{
      {"invite_accepted", &DuviUI::mInviteAccepted},
      {"handle_remote_player_left", &DuviUI::mHandleRemotePlayerLeft},
      {"last_disband_error", &DuviUI::mLastDisbandError},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

bool DuviUI::IsBlockingTransition() { return TheNetSync && TheNetSync->IsBlockingTransition(); }

void DuviUI::InitPanels() {
  if (std::exchange(mPanelsResolved, true)) return;
  mFx = FindOverlay<UIPanel>("fx");
  mHelpBar = FindOverlay<HelpBarPanel>("helpbar");
  mEventDialog = FindOverlay<EventDialogPanel>("event_dialog_panel");
  mNetworkBusy = FindOverlay<NetworkBusyPanel>("network_busy_panel");
  mContentLoading = FindOverlay<ContentLoadingPanel>("content_loading_panel");
  mPassiveMessages = FindOverlay<PassiveMessagesPanel>("passive_messages_panel");
}

HelpBarPanel* DuviUI::HelpBar() const { return mHelpBar; }

EventDialogPanel* DuviUI::EventDialog() const { return mEventDialog; }

void DuviUI::Poll() {
  TheUI->Poll();
  if (mHelpBar) mHelpBar->Poll();
  if (mPassiveMessages) mPassiveMessages->Poll();
  if (mContentLoading && mContentLoading->Showing()) mContentLoading->Poll();
  if (mEventDialog && mEventDialog->IsUp() && ShowEvent()) mEventDialog->Poll();
  if (mNetworkBusy && mNetworkBusy->IsUp()) mNetworkBusy->Poll();
  if (mFx && mFx->Showing()) PollFx();
}

void DuviUI::PollFx() {
  if (mFx->Handle(Message("is_faded_in"), true).Bool()) {
    mFx->SetShowing(false);
  } else {
    mFx->Poll();
  }
}

void DuviUI::Draw() {
  TheUI->Draw();
  const bool settled = !TheUI->InTransition();
  if (mEventDialog) DrawEventDialog();
  if (mHelpBar && (!HasEvent() || (settled && ShowEvent()))) mHelpBar->Draw();
  if (settled && IsUpOrExiting(mNetworkBusy)) {
    mNetworkBusy->SetHeightFrame(mHelpBar ? mHelpBar->GetHeightFrame() : 0);
    mNetworkBusy->Draw();
  }
  if (IsUpOrExiting(mPassiveMessages)) mPassiveMessages->Draw();
  if (mFx && mFx->Showing()) mFx->Draw();
  if (!settled && mContentLoading && mContentLoading->Showing() && ShowEvent()) {
    mContentLoading->Draw();
  }
}

// A transition takes the dialog down; it enters again with its next draw.
void DuviUI::DrawEventDialog() {
  if (TheUI->InTransition()) {
    if (std::exchange(mDialogDrawn, false) && mEventDialog->IsUp()) mEventDialog->Exit();
  } else if (HasEvent() && ShowEvent()) {
    mDialogDrawn = true;
    mEventDialog->Draw();
  }
}

Symbol DuviUI::CurrentEvent() const { return mEvent ? mEvent->Sym(0) : Symbol(); }

bool DuviUI::ShowEvent() const {
  UIScreen* screen = TheUI->CurrentScreen();
  return !mEventHidden && screen && ScreenAgrees(*screen, Message("show_event"));
}

bool DuviUI::AllowsEvent(Symbol eventName) const {
  UIScreen* screen = TheUI->InTransition() ? nullptr : TheUI->CurrentScreen();
  if (screen && !ScreenAgrees(*screen, Message("allow_event", eventName))) return false;
  if (TheNetSync && TheNetSync->IsUIDisabled()) return false;
  return !mEvent || mEvent->Find<bool>("allow_override");
}

void DuviUI::TriggerEvent(Symbol eventName, DataArray* initMsg) {
  // The machines play a song without the service.
  if (eventName == "lost_connection" && Postpone(eventName, initMsg)) return;
  if (!AllowsEvent(eventName)) return;
  mEventHidden = false;
  mEvent = TypeDef()->FindArray("events")->FindArray(eventName, false);
  const Message plainInit("init");
  Export(DuviEventStartMsg(mEvent, initMsg ? initMsg : plainInit.Data()));
}

bool DuviUI::Postpone(Symbol eventName, DataArray* initMsg) {
  if (!IsSetUnderWay()) return false;
  mPostponedEvents.push_back({eventName, initMsg});
  return true;
}

void DuviUI::TriggerPostponedEvent() {
  if (IsSetUnderWay()) return;
  for (const PostponedEvent& event : std::exchange(mPostponedEvents, {})) {
    const bool isMended = event.name == "lost_connection" && TheNet->IsServerConnected();
    if (!isMended && !TheNetSession->Disabled()) return TriggerEvent(event.name, event.init);
  }
}

void DuviUI::DismissEvent() {
  mEvent = nullptr;
  mEventHidden = false;
  mDialogDrawn = false;
  Export(DuviEventDismissMsg());
  TheUI->Handle(Message("on_dismiss_event"), false);
  CheckDevicesAfterDismissal();
}

// Whatever was unplugged while the dialog showed could raise no event of its own.
void DuviUI::CheckDevicesAfterDismissal() {
  if (!HasEvent() && TheGame) {
    if (DataArray::Of({Symbol("are_all_mics_connected")})->Execute().Bool()) {
      TheUI->Handle(Message("on_mics_ok"), false);
    } else {
      TriggerEvent("mic_lost");
    }
  }
  if (!HasEvent() && TheInputMgr->CheckControllers(true)) {
    TheUI->Handle(Message("on_controllers_ok"), false);
  }
}

void DuviUI::TriggerDisbandIfNecessary(bool leaderLeft, bool signedOut) {
  if (!ModeHas("is_tour") || TourMode() != Tour::kRemoteBandOnline) return;
  if (TheProfileMgr->FindRemoteDuviOwner(TheTour->GetDuvi()->Guid())) return;
  if (signedOut) {
    TriggerEvent("sign_out", Message("init", kPlayerGone));
  } else {
    Disband(leaderLeft ? kDisbandLeaderLeft : kDisbandBandOwnerLeft);
  }
}

void DuviUI::ForgetSession() {
  mBecameHostMs.reset();
  TheNetSync->Disable();
  TheInputMgr->Reset();
  TheSongOfferProvider->SetSetlistMode(false);
}

void DuviUI::LimitInputToParticipants() { TheInputMgr->SetLimit(kInputLimitLocalParticipants); }

void DuviUI::RefreshLobby() {
  if (auto* lobby = dynamic_cast<MatchmakingScreen*>(TheUI->CurrentScreen())) lobby->UpdateAll();
}

void DuviUI::ReportMemberJoinFailed() {
  if (ThePassiveMessenger) ThePassiveMessenger->TriggerMemberJoinFailedMsg();
}

// The screen hears of it first, so that the help bar falls back on the screen's "helpbar" entry
// only when the screen's handler has not set the bar up.
DataNode DuviUI::OnTransitionComplete(DataArray* msg) {
  if (!mForwardsTransition) return DataNode::Unhandled();
  if (const UIScreen* screen = UITransitionCompleteMsg(msg).NewScreen()) {
    ThePlatformMgr->SetScreenSaver(
        !screen->FindProperty("disable_screen_saver").value_or(0).Bool());
  }
  if (mHelpBar) mHelpBar->ClearConfigured();
  {
    const ScopedValue innerPass(mForwardsTransition, false);
    TheUI->Handle(msg, false);
  }
  if (!mHelpBar || !mHelpBar->IsConfigured()) Export(msg, false);
  if (mHelpBar) mHelpBar->ClearConfigured();
  TriggerPostponedEvent();
  return 1;
}

// The leader of the band has gone with the last host, or else the two would disagree.
bool DuviUI::OnBecameHost(int player) {
  mBecameHostMs = SystemMs();
  const DuviUser* lastLeader = TheSessionMgr->GetLeaderUser();
  mLastLeadersMachine = lastLeader ? lastLeader->MachineID() : User::kNoMachine;
  TheSessionMgr->SetLeaderNum(player);
  TheGameConfig->SetSyncDirty(Synchronizable::kSyncAll);
  TheUI->Handle(Message("game_changed"), false);
  return true;
}

bool DuviUI::OnNewRemotePlayer(const NewRemotePlayerMsg& msg) {
  if (ThePassiveMessenger) ThePassiveMessenger->ProcessNewRemotePlayerMsg(msg);
  return true;
}

bool DuviUI::OnRemotePlayerLeft(const RemotePlayerLeftMsg& msg) {
  if (ThePassiveMessenger) ThePassiveMessenger->ProcessRemotePlayerLeftMsg(msg);
  const int player = msg.PlayerNum();
  const bool wasBlocked = IsBlockingTransition();
  if (TheNetSync) TheNetSync->SetWaiting(player, NetSync::kNotWaiting);
  if (TheNetSession->Disabled()) return false;

  const int leader = TheSessionMgr->GetLeaderNum();
  // The next poll enters the screen, when all here have heard who has left.
  if (wasBlocked && TheNetSession->HasLocalPlayer(leader)) TheNetSync->TellIfAllComplete();
  if (!mHandleRemotePlayerLeft) return false;
  const bool isLeftAlone = TheNetSession->IsLocal() && IsOfLostBand(player);
  if (ModeHas("is_h2h_arrangement")) {
    const bool isDuelOver = TheNetSession->GetState() == NetSession::kIdle;
    isDuelOver ? DisbandAfterSet(kDisbandOpponentLeft) : Disband(kDisbandOpponentLeft);
  } else if (leader == player || leader == SessionMgr::kNoLeader) {
    Disband(kDisbandLeaderLeft);
  } else if (isLeftAlone) {
    DisbandAfterSet(kDisbandLeaderLeft);
  } else {
    return true;
  }
  return false;
}

/// Whether the player went with the last leader, or fell silent. For a machine that has lost the
/// session, everybody does.
bool DuviUI::IsOfLostBand(int player) const {
  if (!mBecameHostMs || SystemMs() - *mBecameHostMs >= kSettlingMs) return false;
  const uint32_t machine = TheDuviUserMgr->GetDuviUser(player)->MachineID();
  return machine == mLastLeadersMachine || TheNetSession->HasLost(machine);
}

void DuviUI::DisbandAfterSet(DisbandReason reason) {
  const Message init("init", reason);
  if (!Postpone("disband", init)) TriggerEvent("disband", init);
}

bool DuviUI::OnConnectionStatusChanged(bool connected) {
  if (connected) return true;
  if (!ModeHas("local_network") || ModeHas("leave_if_connection_lost")) {
    const bool pluggedIn = ThePlatformMgr->IsEthernetCableConnected();
    TriggerEvent("lost_connection", Message("init", pluggedIn ? kServiceLost : kCableUnplugged));
  }
  if (Orbhall) Orbhall->ForceLogout();
  return true;
}

bool DuviUI::OnDiskError() {
  if (!TheNetSession->Disabled()) TriggerEvent("disk_error");
  return true;
}

// The arguments are the pad, the invitation, and a flag for the event's script.
bool DuviUI::OnInviteAccepted(DataArray* msg) {
  TriggerEvent("invite_accepted", Message("init", msg->Bool(4), msg->Int(2)));
  return true;
}

bool DuviUI::OnContentFileReadFailed(const String& file, bool hasFile) {
  TriggerEvent("data_error", Message("init", hasFile, hasFile ? file : String()));
  return true;
}
