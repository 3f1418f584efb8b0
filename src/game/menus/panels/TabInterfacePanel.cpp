#include "game/menus/panels/TabInterfacePanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/UIMsgs.h"
#include "game/hud/widgets/DuviButton.h"
#include "game/menus/overlays/HelpBarPanel.h"

bool TabInterfacePanel::TabData::HasButton(const UIComponent* component) const {
  return component && button && button->Name() == component->Name();
}

void TabInterfacePanel::TabData::SetSelected(bool selected) const {
  if (selectGroup) selectGroup->SetShowing(selected);
  if (button) button->SetSelected(selected);
}

DataNode TabInterfacePanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TabInterfacePanel> kMessages{
      {UIComponentFocusChangeMsg::kType, &TabInterfacePanel::OnFocus},
      {UIComponentSelectMsg::kType, &TabInterfacePanel::OnSelect},
      {ButtonDownMsg::kType, &TabInterfacePanel::OnButtonDown},
      {"current_tab", &TabInterfacePanel::GetCurrentTab},
      {"refresh_tab", [](TabInterfacePanel& self) { self.RefreshTab(-1); }},
  };
  return kMessages.Dispatch<TexLoadPanel>(*this, msg, warn);
}

void TabInterfacePanel::SetTypeDef(DataArray* def) {
  TexLoadPanel::SetTypeDef(def);
  mTabs.clear();
  if (!def) return;
  const DataArray* tabs = def->FindArray("tabs");
  for (const DataNode& tab : tabs->Nodes(1)) mTabs.emplace_back().definition = tab.Array(tabs);
}

void TabInterfacePanel::Enter() {
  for (TabData& tab : mTabs) {
    tab.button = FindInScene<DuviButton>(MakeString("%s.btn", tab.Name()));
    tab.group = FindInScene<RndGroup>(MakeString("%s.grp", tab.Name()));
    tab.selectGroup = FindInScene<RndGroup>(MakeString("select_%s.grp", tab.Name()), false);
    if (tab.selectGroup) tab.selectGroup->SetShowing(false);
  }
  TexLoadPanel::Enter();
  RefreshTab(0);
}

void TabInterfacePanel::ShowTab(int index) {
  if (!HasTab(index)) return;
  mCurrentTab = index;
  for (const TabData& tab : mTabs) {
    const bool isCurrent = &tab == &mTabs[index];
    if (tab.group) tab.group->SetShowing(isCurrent);
    tab.SetSelected(isCurrent && IsFocusInsideTab());
  }
  const DataArray* help = mTabs[index].definition->FindArray("helpbar", false);
  if (help && HelpBarPanel::sInstance)
    HelpBarPanel::sInstance->SetConfig(help->Evaluate(1).Array());
}

void TabInterfacePanel::RefreshTab(int index) {
  if (index == -1) index = mCurrentTab;
  if (!HasTab(index)) return;
  ShowTab(index);
  RunScript(mTabs[index].definition, "on_focus");
}

bool TabInterfacePanel::IsFocusInsideTab() const {
  const UIComponent* focus = FocusComponent();
  return focus && std::ranges::none_of(mTabs, [&](auto& tab) { return tab.HasButton(focus); });
}

bool TabInterfacePanel::IsTabSelectable(int index) const {
  return HasTab(index) && mTabs[index].definition->Find<bool>("allow_select");
}

String TabInterfacePanel::GetCurrentTab() const {
  return HasTab(mCurrentTab) ? mTabs[mCurrentTab].Name() : String();
}

void TabInterfacePanel::RunScript(const DataArray* owner, Symbol name) {
  if (DataArray* script = owner->FindArray(name, false)) script->ExecuteScript(1, this);
}

DataNode TabInterfacePanel::OnFocus(const UIComponentFocusChangeMsg& msg) {
  for (int index = 0; HasTab(index); ++index) {
    if (!mTabs[index].HasButton(msg.NewFocus())) continue;
    RefreshTab(index);
    mTabs[index].SetSelected(false);
  }
  return DataNode::Unhandled();
}

DataNode TabInterfacePanel::OnSelect(const UIComponentSelectMsg& msg) {
  for (const TabData& tab : mTabs) {
    if (!tab.HasButton(msg.Component())) continue;
    tab.SetSelected(true);
    RunScript(tab.definition, "on_select");
  }
  return DataNode::Unhandled();
}

DataNode TabInterfacePanel::OnButtonDown(const ButtonDownMsg& msg) {
  if (!IsFocusInsideTab()) {
    const bool refused = msg.Action() == kActionConfirm && !IsTabSelectable(mCurrentTab);
    return refused ? DataNode(0) : DataNode::Unhandled();
  }
  if (msg.Action() != kActionCancel || !HasTab(mCurrentTab)) return DataNode::Unhandled();
  if (FocusComponent()->Handle(msg, false).IsUnhandled()) {
    if (DuviButton* button = mTabs[mCurrentTab].button) SetFocusComponent(button);
    RunScript(TypeDef(), "on_exit_tab");
  }
  return 0;
}
