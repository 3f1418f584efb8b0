#include "engine/os/user/PlatformMgr.h"

#include <utility>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/file/File.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/os/user/User.h"
#include "engine/system/SystemConfig.h"

PlatformMgr* ThePlatformMgr = nullptr;

namespace {

uint32_t PadBit(int pad) { return pad >= 0 && pad < kNumJoypads ? 1u << pad : 0; }

}  // namespace

void PlatformMgr::Init(std::string_view discFile) {
  ThePlatformMgr = new PlatformMgr(discFile);
  ThePlatformMgr->SetName("platform_mgr", ObjectDir::sMainDir);
}

void PlatformMgr::Terminate() { delete std::exchange(ThePlatformMgr, nullptr); }

void PlatformMgr::Poll() {
  if (FileTakeReadError()) SetDiscError(true);
}

bool PlatformMgr::IsSignedIn(int pad) const { return mSigninMask & PadBit(pad); }

bool PlatformMgr::IsUserSignedIn(const User* user) const {
  return user && IsSignedIn(user->GetPadNum());
}

void PlatformMgr::SetSigninMask(uint32_t pads) {
  if (pads == mSigninMask) return;
  mSigninChangedMask = pads ^ std::exchange(mSigninMask, pads);
  Export(SigninChangedMsg(mSigninMask, mSigninChangedMask));
}

bool PlatformMgr::HasUserSigninChanged(const User* user) const {
  return user && (mSigninChangedMask & PadBit(user->GetPadNum()));
}

String PlatformMgr::GetName(int pad) const {
  if (!PadBit(pad)) return {};
  if (const String login = ConvertUsername(GetUsernameFull()); !login.empty()) {
    // The numbers go on from 2.
    const int number = pad < mLoginPad ? pad + 2 : pad + 1;
    return pad == mLoginPad ? login : MakeString("%s %d", login, number);
  }
  const DataArray* names = FindSystemConfig("platform_mgr", "player_names");
  return names && pad + 1 < names->Size() ? names->Str(pad + 1) : MakeString("Player %d", pad + 1);
}

String PlatformMgr::ConvertUsername(std::string_view name) {
  return String(name.substr(0, name.find(';')));
}

void PlatformMgr::SetHomeMenuActive(bool active) {
  if (std::exchange(mHomeMenuActive, active) != active) Export(UIChangedMsg(active));
}

void PlatformMgr::VerifyDisc() { SetDiscError(!mDiscFile.empty() && !ReadNextDiscSample()); }

bool PlatformMgr::ReadNextDiscSample() {
  const std::unique_ptr<File> file = NewFile(mDiscFile);
  if (!file) return false;
  char sample[256];
  file->Seek(mDiscOffset < file->Size() ? mDiscOffset : 0);
  file->Read(sample, sizeof sample);
  mDiscOffset = file->Tell();
  return !file->Fail();
}

void PlatformMgr::SetDiscError(bool error) {
  if (!std::exchange(mDiscError, error) && error) Export(DiskErrorMsg());
}

DataNode PlatformMgr::Handle(DataArray* msg, bool warn) {
  using enum OnlineService::Friendship;
  static const MessageTable<PlatformMgr> kMessages{
      {"is_signed_in", &PlatformMgr::IsSignedIn},
      {"is_user_signed_in",
       [](PlatformMgr& self, User* user) { return self.IsUserSignedIn(user); }},
      {"get_name", &PlatformMgr::GetName},
      {"is_connected", &PlatformMgr::IsConnected},
      {"is_online_available", &PlatformMgr::IsOnlineAvailable},
      {"connect", &PlatformMgr::OpenNintendoConnection},
      {"get_friend_key", &PlatformMgr::GetFriendKey},
      {"add_friend", &PlatformMgr::ChangeFriendship<kAdd>},
      {"accept_friend", &PlatformMgr::ChangeFriendship<kAccept>},
      {"decline_friend", &PlatformMgr::ChangeFriendship<kDecline>},
      {"remove_friend", &PlatformMgr::ChangeFriendship<kRemove>},
      {"accept_invite", &PlatformMgr::AcceptInvite},
      {"is_guide_showing", &PlatformMgr::IsGuideShowing},
      {"is_confirm_cancel_swapped", &PlatformMgr::IsConfirmCancelSwapped},
  };
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}
