#include "engine/ui/Navigation.h"

#include "engine/os/input/JoypadMsgs.h"
#include "engine/ui/UIManager.h"

namespace {

int Direction(JoypadAction action, JoypadAction back, JoypadAction forward) {
  return (action == forward) - (action == back);
}

}  // namespace

int ScrollDirection(const ButtonDownMsg& msg, Symbol controllerType, bool vertical) {
  const JoypadAction action = msg.Action();
  const int upOrDown = Direction(action, kActionUp, kActionDown);
  if (vertical) return upOrDown;
  if (upOrDown != 0 && TheUI->OverloadHorizontalNav(action, msg.Button(), controllerType)) {
    return upOrDown;
  }
  return Direction(action, kActionLeft, kActionRight);
}

int PageDirection(JoypadAction action) {
  return Direction(action, kActionPageBack, kActionPageForward);
}

bool IsNavAction(JoypadAction action) { return action >= kActionUp && action <= kActionLeft; }
