#include "engine/ui/UIScreen.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"

namespace {

/// Null, and reported, when the element names no panel.
UIPanel* PanelAt(const DataArray* entry, int index) {
  auto* panel = entry->Obj<UIPanel>(index);
  if (!panel) {
    Warn("%s:%d: \"%s\" is not a panel", entry->File(), entry->Line(),
         entry->Node(index).LiteralText());
  }
  return panel;
}

}  // namespace

DataNode UIScreen::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIScreen> kMessages{
      {"focus_panel", &UIScreen::FocusPanel},
      {"set_focus_panel", &UIScreen::SetFocusPanel},
      {"reenter_screen", &UIScreen::ReenterScreen},
      {"set_showing", &UIScreen::SetShowing},
      {"has_panel", &UIScreen::HasPanel},
      {"foreach_panel", &UIScreen::OnForEachPanel},
      {"exiting", &UIScreen::Exiting},
  };
  DataNode result = kMessages.Dispatch<Vtn::Object>(*this, msg, false);
  if (UIPanel* focus = result.IsUnhandled() ? FocusPanel() : nullptr) {
    result = focus->Handle(msg, false);
  }
  if (!result.IsUnhandled()) return result;
  if (msg->Sym(Message::kNameIndex) == ButtonDownMsg::kType) GoBackOnCancel(ButtonDownMsg(msg));
  if (warn) ReportUnhandled(this, msg);
  return result;
}

// By message, so that the manager's sink has its say.
void UIScreen::GoBackOnCancel(const ButtonDownMsg& msg) {
  if (!mBack || msg.Action() != kActionCancel) return;
  const DataNode target = mBack->Evaluate(1);
  if (target.IsUnhandled()) return;
  const bool force = false;
  const bool back = true;
  TheUI->Handle(Message("goto_screen", target, force, back), true);
}

/// {screen foreach_panel $panel {command} ...}
void UIScreen::OnForEachPanel(DataArray* msg) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope scope(variable);
  for (UIPanel* panel : mPanels) {
    variable = panel;
    for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  }
}

void UIScreen::SetTypeDef(DataArray* def) {
  Vtn::Object::SetTypeDef(def);
  mFocusPanel = nullptr;
  mPanels.clear();
  mBack = def ? def->FindArray("back", false) : nullptr;
  mClearVram = def && def->FindOr("clear_vram", false);
  if (!def) return;
  if (const DataArray* panels = def->FindArray("panels", false)) {
    for (int i = 1; i < panels->Size(); ++i) {
      if (UIPanel* panel = PanelAt(panels, i)) mPanels.push_back(panel);
    }
  }
  if (const DataArray* focus = def->FindArray("focus", false)) SetFocusPanel(PanelAt(focus, 1));
  if (!mFocusPanel && !mPanels.empty()) SetFocusPanel(mPanels.front());
}

void UIScreen::LoadPanels() {
  for (UIPanel* panel : mPanels) panel->CheckLoad();
  HandleType(Message("load_panels"));
}

void UIScreen::UnloadPanels() {
  for (auto at = mPanels.end(); at != mPanels.begin();) (*--at)->CheckUnload();
}

bool UIScreen::CheckIsLoaded() { return std::ranges::all_of(mPanels, &UIPanel::CheckIsLoaded); }

bool UIScreen::IsLoaded() const {
  return std::ranges::count(mPanels, UIPanel::kUnloaded, &UIPanel::GetState) == 0;
}

bool UIScreen::AllPanelsDown() const {
  return std::ranges::count(mPanels, UIPanel::kDown, &UIPanel::GetState) == mPanels.size();
}

void UIScreen::Enter(UIScreen* from) {
  if (from) from->UnloadPanels();
  for (UIPanel* panel : mPanels) {
    if (panel->GetState() == UIPanel::kDown) panel->Enter();
  }
  HandleType(Message("enter", from));
  Poll();
}

bool UIScreen::Entering() { return std::ranges::any_of(mPanels, &UIPanel::Entering); }

void UIScreen::Exit(UIScreen* to) {
  HandleType(Message("exit", to));
  if (to) to->LoadPanels();
  for (UIPanel* panel : mPanels) {
    if (panel->ForceExit() || !to || !to->HasPanel(panel)) panel->Exit();
  }
}

bool UIScreen::Exiting() { return std::ranges::any_of(mPanels, &UIPanel::Exiting); }

void UIScreen::ReenterScreen() {
  for (UIPanel* panel : mPanels) panel->Exit();
  for (UIPanel* panel : mPanels) panel->Enter();
}

void UIScreen::Poll() {
  static const Symbol kPoll("poll");
  HandleType(Message(kPoll));
  for (UIPanel* panel : mPanels) {
    if (!panel->Paused()) panel->Poll();
  }
}

void UIScreen::Draw() {
  if (!mShowing) return;
  for (UIPanel* panel : mPanels) {
    if (panel->Showing()) panel->Draw();
  }
}

bool UIScreen::HasPanel(UIPanel* panel) const { return mPanels.contains(panel); }

void UIScreen::SetFocusPanel(UIPanel* panel) {
  if (panel == mFocusPanel) return;
  if (mFocusPanel) mFocusPanel->FocusOut();
  mFocusPanel = panel;
  if (panel) panel->FocusIn();
}

bool UIScreen::InComponentSelect() const {
  const UIComponent* focus = TheUI->FocusComponent();
  return focus && focus->GetState() == UIComponent::kSelecting;
}
