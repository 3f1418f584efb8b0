#include "game/menus/shell/DuviScreen.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIMsgs.h"
#include "game/menus/overlays/EventDialogPanel.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/shell/DuviUI.h"

DataNode DuviScreen::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviScreen> kMessages{
      {ButtonDownMsg::kType, &DuviScreen::OnInput},
      {KeyboardKeyMsg::kType, &DuviScreen::OnInput},
      {UIComponentSelectMsg::kType, &DuviScreen::OnInput},
      {UIComponentSelectDoneMsg::kType, &DuviScreen::OnInput},
      {UIComponentFocusChangeMsg::kType, &DuviScreen::OnFocusChange},
  };
  return kMessages.Dispatch<UIScreen>(*this, msg, warn);
}

DataNode DuviScreen::OnInput(DataArray* msg) {
  if (!TheDuviUI->HasEvent()) return DataNode::Unhandled();
  if (IsEventDialogOnTop()) TheDuviUI->EventDialog()->Handle(msg, false);
  return 1;
}

/// A page's focus may move beneath a dialog, where it follows another machine's.
DataNode DuviScreen::OnFocusChange(const UIComponentFocusChangeMsg& msg) {
  const EventDialogPanel* dialog = TheDuviUI->EventDialog();
  const bool isDialogs = dialog && msg.Scene() == dialog->LoadedDir();
  return isDialogs ? OnInput(msg) : DataNode::Unhandled();
}

void DuviScreen::Enter(UIScreen* from) {
  TheDuviUI->InitPanels();
  if (HelpBarPanel* bar = TheDuviUI->HelpBar()) {
    if (!bar->IsUp()) bar->Enter();
    bar->Handle(Message("fade_in"), true);
  }
  UIPanel* fx = TheDuviUI->FxPanel();
  if (fx && fx->FindProperty("in_transition").value_or(0).Bool()) {
    fx->Handle(Message("fade_in"), true);
  }
  UIScreen::Enter(from);
}

void DuviScreen::Exit(UIScreen* to) {
  if (HelpBarPanel* bar = TheDuviUI->HelpBar()) bar->Handle(Message("fade_out"), true);
  UIScreen::Exit(to);
}

bool DuviScreen::InComponentSelect() const {
  const UIComponent* focus =
      IsEventDialogOnTop() ? TheDuviUI->EventDialog()->FocusComponent() : nullptr;
  return focus ? focus->GetState() == UIComponent::kSelecting : UIScreen::InComponentSelect();
}

bool DuviScreen::IsEventDialogOnTop() const {
  const EventDialogPanel* dialog = TheDuviUI->EventDialog();
  return TheUI->CurrentScreen() == this && dialog && dialog->IsUp() && TheDuviUI->ShowEvent();
}
