#include "backend/services/FriendsService.h"

#include "backend/BackEndServer.h"

namespace Dideze {

FriendsService::FriendsService(BackEndServer& server)
    : Service(server, FriendsProtocolClient::kProtocolID) {
  using enum FriendsProtocolClient::Method;
  DeclareMethod(kAddFriend, &FriendsService::AddFriend);
  DeclareMethod(kAcceptFriendship, &FriendsService::AcceptFriendship);
  DeclareMethod(kDeclineFriendship, &FriendsService::ClearRelationship);
  DeclareMethod(kClearRelationship, &FriendsService::ClearRelationship);
  DeclareMethod(kGetDetailedList, &FriendsService::GetDetailedList);
}

bool FriendsService::AddFriend(uint32_t other, uint32_t, const String&) {
  if (other == GetCallerPID() || !Server().GetAccounts().IsPlayer(other)) {
    return Refuse<bool>(Result::kInvalidArgument);
  }
  mRequests.insert({GetCallerPID(), other});
  return true;
}

bool FriendsService::AcceptFriendship(uint32_t other) {
  if (!HasAsked(other, GetCallerPID())) return Refuse<bool>(Result::kInvalidArgument);
  mRequests.insert({GetCallerPID(), other});
  return true;
}

bool FriendsService::ClearRelationship(uint32_t other) {
  mRequests.erase({GetCallerPID(), other});
  mRequests.erase({other, GetCallerPID()});
  return true;
}

void FriendsService::GetDetailedList(uint8_t relationship, bool, qList<FriendData>* list) {
  for (const auto& [asker, asked] : mRequests) {
    if (asked != GetCallerPID()) continue;
    const uint8_t actual =
        HasAsked(asked, asker) ? FriendsClient::kFriend : FriendsClient::kPending;
    if (actual != relationship) continue;
    list->push_back({asker, Server().GetAccounts().Find(asker)->name, actual, 0,
                     Server().FindLoginOf(asker) ? "Online" : FriendsClient::kOfflineStatus});
  }
}

}  // namespace Dideze
