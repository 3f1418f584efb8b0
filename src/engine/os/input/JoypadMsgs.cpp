#include "engine/os/input/JoypadMsgs.h"

#include "engine/os/input/Joypad.h"
#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"

namespace {

Vtn::Object* UserOf(int userNum) {
  return TheUserMgr && userNum != JoypadData::kNonUser ? TheUserMgr->GetUser(userNum) : nullptr;
}

}  // namespace

ButtonMsg::ButtonMsg(Symbol type, int userNum, JoypadButton button, JoypadAction action, int pad)
    : Message(type, userNum, UserOf(userNum), button, action, pad) {}

User* ButtonMsg::GetUser() const { return Data()->Obj<User>(3); }

void ButtonMsg::SetAction(JoypadAction action) {
  *this = ButtonMsg(Type(), UserNum(), Button(), action, PadNum());
}

void ButtonMsg::SetUserAndNumFromPadNum(int pad) {
  *this = ButtonMsg(Type(), JoypadGetUserFromPadNum(pad), Button(), Action(), PadNum());
}
