// Showing the other machines what is done to the widgets here.

#include "engine/obj/ObjUtil.h"
#include "engine/system/ScopedValue.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIScreen.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/SessionMgr.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"

namespace {

/// A screen that gives each player a focus mirrors those itself.
bool ScreenMirrorsFocus() {
  const UIScreen* screen = TheUI->CurrentScreen();
  return screen && IsASubclass(screen->ClassName(), "MultiFocusScreen");
}

bool ScreenKeepsScrollingLocal() {
  UIScreen* screen = TheUI->CurrentScreen();
  if (!screen) return false;
  const DataNode answer = screen->HandleType(Message("net_sync_scroll"));
  return !answer.IsUnhandled() && !answer.Bool();
}

}  // namespace

void NetSync::SendNetFocus(int player, UIComponent* component) {
  if (!component || !IsEnabled() || TheNetSession->HasRemotePlayer(player)) return;
  TheNetSession->SendMsgToAll(ComponentFocusNetMsg(player, *component));
}

DataNode NetSync::OnComponentFocus(const UIComponentFocusChangeMsg& msg) {
  if (TheSessionMgr->IsLeaderLocal() && !TheFrontEnd->HasEvent() && !ScreenMirrorsFocus()) {
    SendNetFocus(NetSession::kNoPlayer, msg.NewFocus());
  }
  return DataNode::Unhandled();
}

DataNode NetSync::OnComponentSelect(const UIComponentSelectMsg& msg) {
  if (!mRelaysSelect || !IsEnabled() || TheFrontEnd->HasEvent()) return DataNode::Unhandled();
  {
    ScopedValue handingBack(mRelaysSelect, false);
    TheUI->Handle(msg, false);
  }
  // The screen's handlers may have ended the selection, or unloaded the component.
  if (const UIComponent* component = msg.Component()) {
    const bool ended = component->GetState() == UIComponent::kFocused;
    TheNetSession->SendMsgToAll(ComponentSelectNetMsg(msg.UserNum(), *component, ended));
  }
  return 1;
}

DataNode NetSync::OnComponentScroll(const UIComponentScrollMsg& msg) {
  if (IsEnabled() && !ScreenKeepsScrollingLocal() && msg.Component() &&
      TheNetSession->HasLocalPlayer(msg.UserNum())) {
    TheNetSession->SendMsgToAll(ComponentScrollNetMsg(msg.UserNum(), *msg.Component()));
  }
  return DataNode::Unhandled();
}
