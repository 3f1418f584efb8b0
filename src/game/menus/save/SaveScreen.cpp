#include "game/menus/save/SaveScreen.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIMsgs.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/save/MemcardMgr.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"
#include "game/net/Net.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/session/NetSession.h"
#include "game/online/gateway/OrbhallOpCompleteMsg.h"

SaveScreen::SaveScreen() = default;
SaveScreen::~SaveScreen() = default;

namespace {

void RouteInvites(Vtn::Object* from, Vtn::Object* to) {
  TheNet->GetSearcher()->RemoveSink(from, InviteAcceptedMsg::kType);
  TheNet->GetSearcher()->AddSink(to, InviteAcceptedMsg::kType);
}

}  // namespace

DataNode SaveScreen::Handle(DataArray* msg, bool warn) {
  using Self = SaveScreen;
  static const MessageTable<Self> kMessages{
      {"is_reason_to_autoload", &Self::IsReasonToAutoload},
      {"is_reason_to_autosave", [](Self&) { return IsReasonToAutosave(true); }},
      {"autosave_is_enabled", [](Self&) { return AutosaveIsEnabled(); }},
      {"save_unseen", &Self::SaveUnseen},
      {"get_dialog_title", &Self::mDialogTitle},
      {"show_first_time_drum", [](Self& s) { return s.mFirstTime.Instrument(kControllerDrum); }},
      {"show_first_time_guitar",
       [](Self& s) { return s.mFirstTime.Instrument(kControllerGuitar); }},
      {"show_first_time_vocals",
       [](Self& s) { return s.mFirstTime.Instrument(kControllerVocals); }},
      {"show_first_time_calibrate", [](Self& s) { return s.mFirstTime.Calibrate(); }},
      {"clear_first_time_drum", [](Self& s) { s.mFirstTime.ClearInstrument(kControllerDrum); }},
      {"clear_first_time_guitar", [](Self& s) { s.mFirstTime.ClearInstrument(kControllerGuitar); }},
      {"clear_first_time_vocals", [](Self& s) { s.mFirstTime.ClearInstrument(kControllerVocals); }},
      {"clear_first_time_calibrate", [](Self& s) { s.mFirstTime.ClearCalibrate(); }},
      // A save is no step of a session's flow, so the screen comes and goes on this machine alone.
      {"leave", [](Self&) { TheUI->PopScreen(); }},
      {"lock_to_current_user", &Self::LockToCurrentUser},
      {"restore_user_lock", &Self::RestoreUserLock},
      {"on_pad_lost_dismissed", &Self::OnPadLostDismissed},
      {"on_pad_lost_disable_autosave", &Self::OnPadLostDisableAutosave},
      {ButtonDownMsg::kType, &Self::OnButtonDown},
      {UIComponentSelectMsg::kType, &Self::OnComponentSelect},
      {UIComponentSelectDoneMsg::kType, &Self::OnComponentSelectDone},
      {MCResultMsg::kType, &Self::OnResult},
      {OrbhallOpCompleteMsg::kType, &Self::OnUploadAnswer},
      {SigninChangedMsg::kType, &Self::OnSigninChanged},
      {JoypadReassignMsg::kType, &Self::OnJoypadReassign},
      {JoypadConnectionMsg::kType, &Self::OnJoypadConnect},
      {InviteAcceptedMsg::kType, &Self::OnInviteAccepted},
      {"storage_changed", [](Self&) {}},  // The data folder is always there.
  };
  return kMessages.Dispatch<DuviScreen>(*this, msg, warn);
}

void SaveScreen::Enter(UIScreen* from) {
  mRecheckPending = false;
  mUser = nullptr;
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
  RouteInvites(TheDuviUI, this);
  mMode = Property("mode").Int();
  SetState(kStart);
  DuviScreen::Enter(from);
  JoypadSubscribe(this, JoypadReassignMsg::kType);
}

void SaveScreen::Exit(UIScreen* to) {
  ThePlatformMgr->RemoveSink(this);
  JoypadUnsubscribe(this);
  SetState(kExiting);
  DuviScreen::Exit(to);
  RouteInvites(this, TheDuviUI);
  if (const auto invite = std::exchange(mDeferredInvite, {})) TheDuviUI->Handle(*invite, true);
}

// An invitation would lead away from the screen, perhaps in the middle of a save.
bool SaveScreen::OnInviteAccepted(const InviteAcceptedMsg& msg) {
  mDeferredInvite.emplace(msg.PadNum(), msg.GatheringID(), msg.Failed());
  return true;
}

void SaveScreen::Poll() {
  DuviScreen::Poll();
  if (mRecheckPending && !TheNetSession->Disabled()) {
    mRecheckPending = false;
    UpdateJoypadConnectionState();
  }
  PollState();
}

bool SaveScreen::IsReasonToAutoload() const {
  return !mAutosaveWarningShown || !TheProfileMgr->GetNewlySignedIn().empty();
}

bool SaveScreen::IsReasonToAutosave(bool countUploads) {
  const bool failed = TheMemcardMgr->HasFailed() &&
                      TheProfileMgr->GetProfileFromPad(0)->GetSaveState() == kSaveStateValid;
  const bool changed = failed || !TheProfileMgr->GetShouldAutosave().empty() ||
                       TheProfileMgr->GlobalOptionsNeedsSave();
  return (SavingIsOn() && changed) || (countUploads && IsReasonToUpload());
}

bool SaveScreen::IsReasonToUpload() {
  return !DataVariable("saveload_skip_upload").Bool() && SavingIsOn() &&
         TheModifierMgr->IsFeatureEnabled(ModifierMgr::kOnlineFeature) &&
         TheNet->IsServerConnected() && TheProfileMgr->NeedsUpload();
}

bool SaveScreen::SavingIsOn() {
  return !TheModifierMgr || TheModifierMgr->IsFeatureEnabled(ModifierMgr::kSavingFeature);
}

bool SaveScreen::AutosaveIsEnabled() { return SavingIsOn() && TheProfileMgr->CanSave(); }

MCResult SaveScreen::SaveChanges() {
  TheMemcardMgr->FinishSaving();
  return IsReasonToAutosave(false) ? TheMemcardMgr->SaveGame(true) : kMCSuccess;
}

bool SaveScreen::IsIgnoringInput() const {
  return mState == kIdle || mState == kStart || mState == kAbort || mState == kDone ||
         mState == kExiting;
}

DataNode SaveScreen::OnButtonDown() {
  return IsIgnoringInput() && !IsEventDialogOnTop() ? DataNode(0) : DataNode::Unhandled();
}

DataNode SaveScreen::OnComponentSelect() {
  if (!IsEventDialogOnTop()) mSelectState = mState;
  return DataNode::Unhandled();
}

DataNode SaveScreen::OnComponentSelectDone(const UIComponentSelectDoneMsg& msg) {
  if (IsEventDialogOnTop()) return DataNode::Unhandled();
  if (std::exchange(mSelectState, kIdle) != mState || IsIgnoringInput()) {
    return DataNode::Unhandled();
  }
  OnButtonPicked(msg.Component() ? msg.Component()->Name() : "");
  return 0;
}

void SaveScreen::LockToCurrentUser() {
  if (!mUser) return;
  mSavedInputUser = TheInputMgr->GetUser();
  mUserLocked = true;
  TheInputMgr->SetUser(mUser);
  UpdateJoypadConnectionState();
}

void SaveScreen::RestoreUserLock() {
  if (!std::exchange(mUserLocked, false)) return;
  TheInputMgr->SetUser(mSavedInputUser);
  UpdateJoypadConnectionState();
}

void SaveScreen::UpdateJoypadConnectionState() {
  const bool locked = mUserLocked && mUser;
  const bool cannotTell = locked && TheNetSession->Disabled();
  mRecheckPending |= cannotTell;
  const bool lost = locked && !cannotTell && mUser->ConnectedControllerType() == kControllerNone;
  if (std::exchange(mPadLost, lost) || !lost) return;

  const int pad = mUser->GetPadNum();
  TheDuviUI->TriggerEvent("saveload_pad_lost", Message("init", ThePlatformMgr->GetName(pad), pad,
                                                       mUser->GetControllerSym()));
}

void SaveScreen::OnPadLostDismissed() {
  mPadLost = false;
  UpdateJoypadConnectionState();
}

DataNode SaveScreen::OnJoypadConnect(const JoypadConnectionMsg& msg) {
  if (mUser && msg.UserNum() == mUser->UserNum()) UpdateJoypadConnectionState();
  return DataNode::Unhandled();
}

void SaveScreen::OnJoypadReassign(const JoypadReassignMsg& msg) {
  if (mUser && msg.UserNum() == mUser->UserNum() && msg.PadNum() == -1) SetState(kAbort);
}

void SaveScreen::OnSigninChanged() {
  const bool atWork = !IsIgnoringInput() || mState == kStart;
  if (atWork && mUser && ThePlatformMgr->HasUserSigninChanged(mUser)) SetState(kDone);
}
