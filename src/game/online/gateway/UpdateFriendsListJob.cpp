#include "game/online/gateway/UpdateFriendsListJob.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

/// Null unless the pad has a profile that has been loaded and is in use.
Profile* ProfileOf(int pad) {
  Profile* profile = TheProfileMgr ? TheProfileMgr->GetProfileFromPad(pad) : nullptr;
  return profile && profile->HasValidSaveData() && profile->IsActive() ? profile : nullptr;
}

}  // namespace

DataNode UpdateFriendsListJob::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UpdateFriendsListJob> kMessages{
      {PlatformMgrOpCompleteMsg::kType, &UpdateFriendsListJob::OnFriendsListed},
      {OrbhallOpCompleteMsg::kType, &UpdateFriendsListJob::OnUploaded},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void UpdateFriendsListJob::Start() {
  mFinished = !ThePlatformMgr->EnumerateFriends(mPad, mFriends, this);
}

// The names' bytes are taken four at a time, as big-endian words.
int UpdateFriendsListJob::GetFriendsListToken(const std::vector<Friend>& friends) {
  uint32_t token = 0;
  for (const Friend& other : friends) {
    for (size_t i = 0; i < other.name.size(); ++i) {
      token ^= uint32_t{static_cast<uint8_t>(other.name[i])} << (24 - i % 4 * 8);
    }
  }
  return static_cast<int>(token);
}

bool UpdateFriendsListJob::OnFriendsListed(bool success) {
  const Profile* profile = ProfileOf(mPad);
  if (success && profile && profile->GetUploadFriendsToken() != GetFriendsListToken(mFriends)) {
    Orbhall->UpdateFriendList(mPad, mFriends, this);
  } else {
    mFinished = true;
  }
  return true;
}

bool UpdateFriendsListJob::OnUploaded(bool success) {
  Profile* profile = ProfileOf(mPad);
  if (success && profile) profile->SetUploadFriendsToken(GetFriendsListToken(mFriends));
  mFinished = true;
  return true;
}
