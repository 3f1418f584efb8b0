#include "engine/os/user/User.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"

namespace {

UserReadyCallback sReadyCallback = nullptr;

}  // namespace

void SetUserReadyCallbackFunction(UserReadyCallback callback) { sReadyCallback = callback; }

int User::GetPadNum() const { return JoypadGetUsersPadNum(mUserNum); }

void User::UpdateOnlineID() {
  const int pad = GetPadNum();
  if (pad == kNoPad) return;
  mUserName = ThePlatformMgr->GetName(pad);
  mOnlineID = OnlineID();
  if (ThePlatformMgr->IsSignedIn(pad)) mOnlineID.SetName(mUserName);
}

void User::SetReady(bool ready) {
  mReady = ready;
  if (sReadyCallback) sReadyCallback(mUserNum, ready);
}

void User::Reset() {
  mReady = false;
  mMachineID = kNoMachine;
  UpdateOnlineID();
}

void User::SyncSave(BinStream& out, uint32_t) const {
  out << mMachineID << mReady << mUserName << mOnlineID;
}

void User::SyncLoad(BinStream& in, uint32_t) {
  in >> mMachineID >> mReady >> mUserName >> mOnlineID;
}

DataNode User::Handle(DataArray* msg, bool warn) {
  static const MessageTable<User> kMessages{
      {"get_player_num", &User::UserNum},
      {"get_pad_num", &User::GetPadNum},
      {"get_user_name", &User::UserName},
      {"is_ready", &User::IsReady},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
