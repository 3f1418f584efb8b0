#include "game/menus/friends/FriendsProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "game/net/session/NetSession.h"

std::unique_ptr<FriendsProvider> FriendsProvider::sFriendsProvider;

namespace {

bool IsAddRow(const Friend& row) { return CompareNoCase(row.name, "Add Friend") == 0; }

}  // namespace

void FriendsProvider::Init() {
  sFriendsProvider = std::make_unique<FriendsProvider>();
  sFriendsProvider->SetName("friends_provider", ObjectDir::sMainDir);
}

void FriendsProvider::Terminate() { sFriendsProvider.reset(); }

DataNode FriendsProvider::Handle(DataArray* msg, bool warn) {
  using Self = FriendsProvider;
  static const MessageTable<Self> kMessages{
      {"cleanup", &Self::CleanUp},
      {"enumerate_friends", &Self::EnumerateFriends},
      {"enumerate_pending", &Self::EnumeratePending},
      {"enumerate_online", &Self::EnumerateOnline},
      {"invite_friend", &Self::InviteFriend},
      {"get_friends_count", &Self::NumData},
      {"get_friend_nickname", &Self::GetFriendNickname},
      {"get_friend_id", &Self::GetFriendId},
      {"can_add_friend", &Self::CanAddFriend},
      {"does_friend_exist", &Self::DoesFriendExist},
      {"platform_mgr_op_complete", [](Self&) { return true; }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String FriendsProvider::Text(int, int data, Symbol) const {
  return Holds(data) && IsAddRow(mFriends[data]) ? mFriends[data].name : GetFriendNickname(data);
}

void FriendsProvider::Enumerate(OnlineService::FriendType type) {
  CleanUp();
  ThePlatformMgr->EnumerateFriends(0, mFriends, this, type);
}

void FriendsProvider::InviteFriend(int row) const {
  if (!Holds(row)) return;
  TheNetSession->InviteFriend(mFriends[row], ASCIItoUTF8(Localize("invite_subject")),
                              ASCIItoUTF8(Localize("invite_body")));
}

String FriendsProvider::GetFriendNickname(int row) const {
  if (!Holds(row)) return {};
  return MakeString("%s (%s)", PlatformMgr::ConvertUsername(mFriends[row].GetUsername()),
                    mFriends[row].name);
}

String FriendsProvider::GetFriendId(int row) const { return Holds(row) ? mFriends[row].name : ""; }

bool FriendsProvider::CanAddFriend() const { return Holds(0) && IsAddRow(mFriends.front()); }

bool FriendsProvider::DoesFriendExist(std::string_view id) const {
  return std::ranges::any_of(
      mFriends, [id](const Friend& each) { return CompareNoCase(each.name, id) == 0; });
}
