#pragma once

// What the interface announces, by sending it to TheUI.

#include "engine/obj/Message.h"

class PanelDir;
class UIComponent;
class UIScreen;
class User;

/// A transition starts. Either screen may be null.
struct UIScreenChangeMsg : Message {
  static constexpr char kType[] = "screen_change";
  explicit UIScreenChangeMsg(DataArray* msg) : Message(msg) {}
  UIScreenChangeMsg(UIScreen* newScreen, UIScreen* oldScreen, bool back);

  bool Back() const { return Data()->Bool(4); }
};

struct UITransitionCompleteMsg : Message {
  static constexpr char kType[] = "transition_complete";
  explicit UITransitionCompleteMsg(DataArray* msg) : Message(msg) {}
  UITransitionCompleteMsg(UIScreen* newScreen, UIScreen* oldScreen);

  UIScreen* NewScreen() const;
};

/// A scene's focus is about to move. Either component may be null.
struct UIComponentFocusChangeMsg : Message {
  static constexpr char kType[] = "component_focus";
  explicit UIComponentFocusChangeMsg(DataArray* msg) : Message(msg) {}
  UIComponentFocusChangeMsg(UIComponent* newFocus, UIComponent* oldFocus, PanelDir* scene);

  UIComponent* NewFocus() const;
  PanelDir* Scene() const;
};

/// What a user did to a component: (component, user, user number).
class UIComponentMsg : public Message {
 public:
  explicit UIComponentMsg(DataArray* msg) : Message(msg) {}

  UIComponent* Component() const;
  /// Null, and -1, when no user did it.
  User* GetUser() const;
  int UserNum() const { return Data()->Int(Data()->Size() - 1); }

 protected:
  UIComponentMsg(Symbol type, UIComponent* component, User* user);
};

struct UIComponentSelectMsg : UIComponentMsg {
  static constexpr char kType[] = "component_select";
  using UIComponentMsg::UIComponentMsg;
  UIComponentSelectMsg(UIComponent* component, User* user)
      : UIComponentMsg(kType, component, user) {}
};

/// The select has played out, on the screen where it began.
struct UIComponentSelectDoneMsg : UIComponentMsg {
  static constexpr char kType[] = "component_select_done";
  using UIComponentMsg::UIComponentMsg;
  UIComponentSelectDoneMsg(UIComponent* component, User* user)
      : UIComponentMsg(kType, component, user) {}
};

/// A list or slider has a new value.
struct UIComponentScrollMsg : UIComponentMsg {
  static constexpr char kType[] = "component_scroll";
  using UIComponentMsg::UIComponentMsg;
  UIComponentScrollMsg(UIComponent* component, User* user)
      : UIComponentMsg(kType, component, user) {}
};

/// A scroll selection begins or ends: (component, user, selected, user number).
struct UIComponentScrollSelectMsg : UIComponentMsg {
  static constexpr char kType[] = "component_scroll_select";
  using UIComponentMsg::UIComponentMsg;
  UIComponentScrollSelectMsg(UIComponent* component, User* user, bool selected);

  bool Selected() const { return Data()->Bool(4); }
};
