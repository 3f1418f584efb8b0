#include "engine/os/user/UserMgr.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/User.h"

UserMgr* TheUserMgr = nullptr;

void SetTheUserMgr(UserMgr* manager) { TheUserMgr = manager; }

UserMgr::~UserMgr() {
  if (TheUserMgr == this) TheUserMgr = nullptr;
}

User* UserMgr::GetUserFromPadNum(int pad) const { return GetUser(JoypadGetUserFromPadNum(pad)); }

DataNode UserMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UserMgr> kMessages{
      {"get_user_from_pad_num", &UserMgr::GetUserFromPadNum},
      {"get_max_users", &UserMgr::MaxUsers},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
