#include "game/menus/sync/ComponentMessages.h"

#include <algorithm>

#include "engine/os/user/User.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UISlider.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/Net.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/session/NetSession.h"

namespace {

/// Whether the sender's players have a say on this screen.
bool SenderTakesPart() {
  const UIScreen* screen = TheUI->CurrentScreen();
  const bool isLed = screen && screen->FindProperty("led").value_or(0).Bool();
  return !isLed || TheNetSession->DecidesForAll(TheNetMessenger->LastSender());
}

/// Offers the change to the UI. Gives the loaded focus panel if the default is to be applied there.
UIPanel* PanelForDefault(const Message& change) {
  if (!TheNetSync->IsEnabled() || !SenderTakesPart()) return nullptr;
  if (!TheUI->Handle(change, false).IsUnhandled()) return nullptr;
  UIPanel* panel = TheUI->CurrentScreen() ? TheUI->CurrentScreen()->FocusPanel() : nullptr;
  return panel && panel->LoadedDir() ? panel : nullptr;
}

}  // namespace

NetComponentFocusMsg::NetComponentFocusMsg(User* user, const String& component)
    : Message(kType, user, component) {}

NetComponentSelectMsg::NetComponentSelectMsg(User* user, const String& component)
    : Message(kType, user, component) {}

NetComponentScrollMsg::NetComponentScrollMsg(User* user, const String& component, int selected,
                                             int firstShowing)
    : Message(kType, user, component, selected, firstShowing) {}

ComponentNetMsg::ComponentNetMsg(int player, const UIComponent& component)
    : player(player), componentName(component.Name()) {}

ComponentScrollNetMsg::ComponentScrollNetMsg(int player, const UIComponent& component)
    : ComponentNetMsg(player, component) {
  if (const auto* list = dynamic_cast<const UIList*>(&component)) {
    selected = list->Selected();
    firstShowing = list->FirstShowing();
  } else if (const auto* slider = dynamic_cast<const UISlider*>(&component)) {
    selected = slider->Current();
  }
}

bool ComponentNetMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->HasPlayer(player) ? TheNetSession->IsPlayerOf(player, machine)
                                          : TheNetSession->DecidesForAll(machine);
}

void ComponentFocusNetMsg::Dispatch() {
  UIPanel* panel = PanelForDefault(NetComponentFocusMsg(Net::GetUser(player), componentName));
  if (!panel) return;
  if (auto* component = panel->DataDir()->Find<UIComponent>(componentName, false)) {
    panel->SetFocusComponent(component);
  }
}

void ComponentSelectNetMsg::Dispatch() {
  UIPanel* panel = PanelForDefault(NetComponentSelectMsg(Net::GetUser(player), componentName));
  if (!panel || !mockSelect) return;
  if (UIComponent* component = panel->LoadedDir()->FindComponent(componentName)) {
    component->MockSelect();
  }
}

void ComponentScrollNetMsg::Dispatch() {
  firstShowing = std::max(firstShowing, -1);
  UIPanel* panel = PanelForDefault(
      NetComponentScrollMsg(Net::GetUser(player), componentName, selected, firstShowing));
  if (!panel) return;
  UIComponent* component = panel->LoadedDir()->FindComponent(componentName);
  if (auto* list = dynamic_cast<UIList*>(component)) {
    list->SetSelected(selected, firstShowing);
  } else if (auto* slider = dynamic_cast<UISlider*>(component)) {
    slider->SetCurrent(selected);
  }
}
