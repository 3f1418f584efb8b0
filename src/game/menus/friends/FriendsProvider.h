#pragma once

#include <memory>
#include <vector>

#include "engine/os/user/OnlineService.h"
#include "engine/ui/list/ListProvider.h"

/// The player's friends, those of them who are online, or those who ask to be. Each enumeration
/// empties it, and it is filled some frames later. Scripts know it as "friends_provider". A row
/// outside the list has no text, and nothing can be done to it.
class FriendsProvider : public ListProviderObject {
 public:
  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return static_cast<int>(mFriends.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  void CleanUp() { mFriends.clear(); }
  void EnumerateFriends() { Enumerate(OnlineService::kAllFriends); }
  void EnumeratePending() { Enumerate(OnlineService::kPendingFriends); }
  void EnumerateOnline() { Enumerate(OnlineService::kOnlineFriends); }

  /// Invites them into the session.
  void InviteFriend(int row) const;
  String GetFriendNickname(int row) const;
  /// The friend key.
  String GetFriendId(int row) const;
  /// Whether the platform has put its own row for that at the top.
  bool CanAddFriend() const;
  bool DoesFriendExist(std::string_view id) const;

 private:
  static std::unique_ptr<FriendsProvider> sFriendsProvider;

  void Enumerate(OnlineService::FriendType type);
  bool Holds(int row) const { return row >= 0 && row < NumData(); }

  std::vector<Friend> mFriends;
};
