#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// Another player, as a detailed friend list shows them.
struct FriendData {
  uint32_t principalID = 0;
  String name;
  uint8_t relationship = 0;
  uint32_t detail = 0;
  String status;  ///< kOfflineStatus for a player who is not online.
  static constexpr std::tuple kFields{&FriendData::principalID, &FriendData::name,
                                      &FriendData::relationship, &FriendData::detail,
                                      &FriendData::status};
};

/// The requests of the friends service. Owned by the FriendsClient.
class FriendsProtocolClient : public ServiceProtocol<ClientProtocol, 20> {
 public:
  enum Method : uint32_t {
    kAddFriend = 1,
    kAcceptFriendship = 3,
    kDeclineFriendship = 4,
    kClearRelationship = 7,
    kGetDetailedList = 10,
  };

  FriendsProtocolClient() {
    DeclareResults<bool>({2, 5, 6, 8});
    DeclareResults<qList<uint32_t>>({9});
  }

  bool CallAddFriend(ProtocolCallContext* context, bool* done, uint32_t principalID,
                     uint32_t detail, const String& message) {
    return Call(context, kAddFriend, done, principalID, detail, message);
  }
  bool CallAcceptFriendship(ProtocolCallContext* context, bool* done, uint32_t principalID) {
    return Call(context, kAcceptFriendship, done, principalID);
  }
  bool CallDeclineFriendship(ProtocolCallContext* context, bool* done, uint32_t principalID) {
    return Call(context, kDeclineFriendship, done, principalID);
  }
  bool CallClearRelationship(ProtocolCallContext* context, bool* done, uint32_t principalID) {
    return Call(context, kClearRelationship, done, principalID);
  }
  bool CallGetDetailedList(ProtocolCallContext* context, uint8_t relationship, bool flag,
                           qList<FriendData>* list) {
    return Call(context, kGetDetailedList, relationship, flag, list);
  }
};

/// Keeps the player's relationships with other players. Owned by the host; safe on any thread. Each
/// operation returns whether its request was sent; the service refuses through the call's outcome.
class FriendsClient : public ServiceClient {
 public:
  /// The relationship of two players who have accepted each other.
  static constexpr uint8_t kFriend = 1;
  /// That of a player whose request waits for an answer.
  static constexpr uint8_t kPending = 2;
  static constexpr const char* kOfflineStatus = "Offline";

  FriendsClient() : ServiceClient(Type::Friends) {}
  ~FriendsClient() override { UnregisterProtocols(); }

  bool AddFriend(ProtocolCallContext* context, uint32_t principalID, uint32_t detail,
                 const String& message);
  bool AcceptFriendship(ProtocolCallContext* context, uint32_t principalID);
  bool DeclineFriendship(ProtocolCallContext* context, uint32_t principalID);
  bool ClearRelationship(ProtocolCallContext* context, uint32_t principalID);
  bool GetDetailedList(ProtocolCallContext* context, uint8_t relationship, bool flag,
                       qList<FriendData>* list);
  bool GetDetailedFriends(ProtocolCallContext* context, qList<FriendData>* list);

 private:
  bool RegisterProtocols() override { return RegisterProtocol(&mProtocol); }

  FriendsProtocolClient mProtocol;
};

}  // namespace Dideze
