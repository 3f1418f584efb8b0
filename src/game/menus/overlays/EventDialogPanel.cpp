#include "game/menus/overlays/EventDialogPanel.h"

#include "engine/obj/MessageTable.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"

EventDialogPanel::EventDialogPanel() {
  TheDuviUI->AddSink(this, DuviEventStartMsg::kType);
  TheDuviUI->AddSink(this, DuviEventDismissMsg::kType);
  TheInputMgr->AddSink(this, "input_limit_changed");
}

DataNode EventDialogPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<EventDialogPanel> kMessages{
      {DuviEventStartMsg::kType, &EventDialogPanel::OnEventStart},
      {DuviEventDismissMsg::kType, &EventDialogPanel::OnEventDismiss},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool EventDialogPanel::OnEventStart(const DuviEventStartMsg& msg) {
  SetTypeDef(msg.Definition());
  HandleType(msg.InitMsg());
  ForgetFocus();
  if (IsUp()) ShowHelp();  // In place of another event's.
  return true;
}

bool EventDialogPanel::OnEventDismiss() {
  SetTypeDef(nullptr);
  if (IsUp()) Exit();
  return true;
}

void EventDialogPanel::Draw() {
  if (IsUp()) return UIPanel::Draw();
  Enter();
  ShowHelp();
}

void EventDialogPanel::ShowHelp() {
  if (HelpBarPanel::sInstance) {
    HelpBarPanel::sInstance->DuviEventStartHelpbar(HelpBarPanel::ConfigOf(this));
  }
}
