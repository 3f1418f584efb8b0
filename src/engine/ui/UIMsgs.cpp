#include "engine/ui/UIMsgs.h"

#include "engine/os/user/User.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIScreen.h"

UIScreenChangeMsg::UIScreenChangeMsg(UIScreen* newScreen, UIScreen* oldScreen, bool back)
    : Message(kType, newScreen, oldScreen, back) {}

UITransitionCompleteMsg::UITransitionCompleteMsg(UIScreen* newScreen, UIScreen* oldScreen)
    : Message(kType, newScreen, oldScreen) {}

UIScreen* UITransitionCompleteMsg::NewScreen() const { return Data()->Obj<UIScreen>(2); }

UIComponentFocusChangeMsg::UIComponentFocusChangeMsg(UIComponent* newFocus, UIComponent* oldFocus,
                                                     PanelDir* scene)
    : Message(kType, newFocus, oldFocus, scene) {}

UIComponent* UIComponentFocusChangeMsg::NewFocus() const { return Data()->Obj<UIComponent>(2); }

PanelDir* UIComponentFocusChangeMsg::Scene() const { return Data()->Obj<PanelDir>(4); }

UIComponentMsg::UIComponentMsg(Symbol type, UIComponent* component, User* user)
    : Message(type, component, user, user ? user->UserNum() : -1) {}

UIComponent* UIComponentMsg::Component() const { return Data()->Obj<UIComponent>(2); }

User* UIComponentMsg::GetUser() const { return Data()->Obj<User>(3); }

UIComponentScrollSelectMsg::UIComponentScrollSelectMsg(UIComponent* component, User* user,
                                                       bool selected)
    : UIComponentMsg(kType, component, user) {
  Data()->Insert(4, selected);
}
