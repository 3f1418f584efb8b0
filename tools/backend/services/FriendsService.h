#pragma once

#include <set>

#include "backend/Service.h"
#include "middleware/backend/services/FriendsClient.h"

namespace Dideze {

/// Two players are friends once each has asked for the other.
class FriendsService : public Service {
 public:
  explicit FriendsService(BackEndServer& server);

  /// Of too many who wait for an answer, the newest account goes.
  void Ask(uint32_t asker, uint32_t other);
  bool AreFriends(uint32_t a, uint32_t b) const { return HasAsked(a, b) && HasAsked(b, a); }

 private:
  bool AddFriend(uint32_t other, uint32_t, const String&);
  bool AcceptFriendship(uint32_t other);
  bool ClearRelationship(uint32_t other);
  void GetDetailedList(uint8_t relationship, bool, qList<FriendData>* list);

  void Forget(uint32_t asker, uint32_t asked);
  bool HasAsked(uint32_t asker, uint32_t asked) const { return mRequests.contains({asker, asked}); }

  std::set<std::pair<uint32_t, uint32_t>> mRequests;  ///< Who has asked, and whom.
};

}  // namespace Dideze
