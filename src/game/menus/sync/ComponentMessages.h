#pragma once

// The net messages that repeat what a player did to a widget. Each is first offered to the UI as a
// script message, (user, the component's name, ...), so that a screen can apply its own rules, and
// is otherwise applied to the component of that name in the focus panel.

#include "engine/obj/Message.h"
#include "game/net/messages/NetMessage.h"

class UIComponent;
class User;

struct NetComponentFocusMsg : Message {
  static constexpr char kType[] = "net_component_focus";
  using Message::Message;
  NetComponentFocusMsg(User* user, const String& component);
};

struct NetComponentSelectMsg : Message {
  static constexpr char kType[] = "net_component_select";
  using Message::Message;
  NetComponentSelectMsg(User* user, const String& component);
};

struct NetComponentScrollMsg : Message {
  static constexpr char kType[] = "net_component_scroll";
  using Message::Message;
  NetComponentScrollMsg(User* user, const String& component, int selected, int firstShowing);
};

struct ComponentNetMsg : NetMessage {
  ComponentNetMsg() = default;
  ComponentNetMsg(int player, const UIComponent& component);

  bool IsAllowedFrom(uint32_t machine) const override;

  int player = -1;  ///< -1 for nobody in particular.
  String componentName;
};

struct ComponentFocusNetMsg : ComponentNetMsg {
  NET_MESSAGE(ComponentFocusNetMsg, player, componentName)
  using ComponentNetMsg::ComponentNetMsg;
  void Dispatch() override;
};

struct ComponentSelectNetMsg : ComponentNetMsg {
  NET_MESSAGE(ComponentSelectNetMsg, player, componentName, mockSelect)
  ComponentSelectNetMsg(int player, const UIComponent& component, bool mockSelect)
      : ComponentNetMsg(player, component), mockSelect(mockSelect) {}
  void Dispatch() override;

  bool mockSelect = false;  ///< Whether the receivers are to play the selection themselves.
};

/// The position of a list or a slider.
struct ComponentScrollNetMsg : ComponentNetMsg {
  NET_MESSAGE(ComponentScrollNetMsg, player, componentName, selected, firstShowing)
  ComponentScrollNetMsg(int player, const UIComponent& component);
  void Dispatch() override;

  int selected = 0;
  int firstShowing = -1;  ///< A slider has none.
};
