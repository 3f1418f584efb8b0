#include "backend/services/FriendsService.h"

#include "backend/BackEndServer.h"

namespace Dideze {
namespace {

constexpr char kRecord[] = "friend request";
constexpr size_t kMaxWaiting = 100;

}  // namespace

FriendsService::FriendsService(BackEndServer& server)
    : Service(server, FriendsProtocolClient::kProtocolID) {
  GetStorage().ForEach<uint32_t, uint32_t>(kRecord, [this](uint32_t asker, uint32_t asked) {
    mRequests.insert({asker, asked});
  });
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
  Ask(GetCallerPID(), other);
  return true;
}

void FriendsService::Ask(uint32_t asker, uint32_t other) {
  mRequests.insert({asker, other});
  GetStorage().Put(kRecord, Storage::Pack(asker, other), {});
  std::vector<uint32_t> waiting;
  for (const auto& [each, asked] : mRequests) {
    if (asked == other && !HasAsked(other, each)) waiting.push_back(each);
  }
  if (waiting.size() > kMaxWaiting) Forget(waiting.back(), other);
}

void FriendsService::Forget(uint32_t asker, uint32_t asked) {
  mRequests.erase({asker, asked});
  GetStorage().Erase(kRecord, Storage::Pack(asker, asked));
}

bool FriendsService::AcceptFriendship(uint32_t other) {
  if (!HasAsked(other, GetCallerPID())) return Refuse<bool>(Result::kInvalidArgument);
  Ask(GetCallerPID(), other);
  return true;
}

bool FriendsService::ClearRelationship(uint32_t other) {
  Forget(GetCallerPID(), other);
  Forget(other, GetCallerPID());
  return true;
}

void FriendsService::GetDetailedList(uint8_t relationship, bool, qList<FriendData>* list) {
  for (const auto& [asker, asked] : mRequests) {
    const Accounts::Account* account = Server().GetAccounts().Find(asker);
    if (asked != GetCallerPID() || !account) continue;
    const uint8_t actual =
        HasAsked(asked, asker) ? FriendsClient::kFriend : FriendsClient::kPending;
    if (actual != relationship) continue;
    list->push_back({asker, account->Alias(), actual, 0,
                     Server().FindLoginOf(asker) ? "Online" : FriendsClient::kOfflineStatus});
  }
}

}  // namespace Dideze
