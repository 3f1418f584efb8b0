#include "game/menus/save/AutoloadScreen.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/save/MemcardMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"

DataNode AutoloadScreen::Handle(DataArray* msg, bool warn) {
  static const MessageTable<AutoloadScreen> kMessages{
      {"register_button_press", &AutoloadScreen::RegisterButtonPress},
      {"register_user_confirm", &AutoloadScreen::OnRegisterUserConfirm},
      {"clear_button_press", &AutoloadScreen::ClearButtonPress},
      {"profile_activated_msg", &AutoloadScreen::OnProfileActivated},
      {SigninChangedMsg::kType, &AutoloadScreen::OnChanceToLoad},
      {"on_dismiss_event", &AutoloadScreen::OnChanceToLoad},
      {"transition_complete", &AutoloadScreen::OnTransitionComplete},
      {SaveLoadAllCompleteMsg::kType, &AutoloadScreen::OnSaveLoadAllComplete},
  };
  return kMessages.Dispatch<DuviScreen>(*this, msg, warn);
}

void AutoloadScreen::Enter(UIScreen* from) {
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
  DuviScreen::Enter(from);
}

void AutoloadScreen::Exit(UIScreen* to) {
  ThePlatformMgr->RemoveSink(this, SigninChangedMsg::kType);
  ClearButtonPress();
  DuviScreen::Exit(to);
}

void AutoloadScreen::RegisterButtonPress(int pad, int user, JoypadButton button,
                                         JoypadAction action) {
  if (!mPress && user != -1 && button != -1 && action != -1) mPress = {pad, user, button, action};
}

bool AutoloadScreen::IsAtRest() const {
  return !TheUI->InTransition() && TheUI->CurrentScreen() == this && !TheNetSession->IsBusy();
}

void AutoloadScreen::AttemptToAutoload() {
  if (TheNetSync->HasDestinationScreen() || TheNetSync->IsForcedTransitionActive()) return;
  if (!IsAtRest()) return;
  TheProfileMgr->PurgeOldData();

  auto* saveScreen = ObjectDir::sMainDir->Find<SaveScreen>("save_screen");
  if (saveScreen && saveScreen->Property("is_active").Bool()) return;
  if (!saveScreen || !saveScreen->IsReasonToAutoload()) return AttemptToProcessButtonMessage();

  TheMemcardMgr->AddSink(this, SaveLoadAllCompleteMsg::kType);
  saveScreen->Handle(Message("saveload_init", 0), true);
  saveScreen->SetProperty("mode", SaveScreen::kAutoload);
  TheUI->PushScreen(saveScreen);
}

void AutoloadScreen::AttemptToProcessButtonMessage() {
  if (!mPress || !IsAtRest()) return;
  const Press press = *std::exchange(mPress, std::nullopt);
  if (TheDuviUI->HasEvent() || TheNetSync->IsForcedTransitionActive()) return;
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(press.user);
  if (!user || !user->IsLocalPlayer() || user->GetPadNum() != press.pad) return;
  Handle(ButtonDownMsg(press.user, press.button, press.action, press.pad), false);
}

void AutoloadScreen::OnRegisterUserConfirm(DuviUser* user) {
  if (!user || !user->IsLocalPlayer()) return;
  const JoypadButton confirm = ThePlatformMgr->IsConfirmCancelSwapped() ? kPadRed : kPadGreen;
  RegisterButtonPress(user->GetPadNum(), user->UserNum(), confirm, kActionConfirm);
}

void AutoloadScreen::OnProfileActivated(int pad, int user, JoypadButton button,
                                        JoypadAction action) {
  const DataNode ignore = Handle(Message("ignore_activated_button_press"), false);
  if (ignore.IsUnhandled() || !ignore.Bool()) RegisterButtonPress(pad, user, button, action);
  AttemptToAutoload();
}

DataNode AutoloadScreen::OnChanceToLoad() {
  AttemptToAutoload();
  return DataNode::Unhandled();
}

DataNode AutoloadScreen::OnTransitionComplete() {
  if (!TheDuviUI->HasEvent()) {
    AttemptToAutoload();
    AttemptToProcessButtonMessage();
  }
  return DataNode::Unhandled();
}

DataNode AutoloadScreen::OnSaveLoadAllComplete() {
  TheMemcardMgr->RemoveSink(this, SaveLoadAllCompleteMsg::kType);
  AttemptToProcessButtonMessage();
  return DataNode::Unhandled();
}
