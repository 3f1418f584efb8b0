#include "middleware/backend/services/FriendsClient.h"

namespace Dideze {

bool FriendsClient::AddFriend(ProtocolCallContext* context, uint32_t principalID, uint32_t detail,
                              const String& message) {
  return mProtocol.CallAddFriend(context, nullptr, principalID, detail, message);
}

bool FriendsClient::AcceptFriendship(ProtocolCallContext* context, uint32_t principalID) {
  return mProtocol.CallAcceptFriendship(context, nullptr, principalID);
}

bool FriendsClient::DeclineFriendship(ProtocolCallContext* context, uint32_t principalID) {
  return mProtocol.CallDeclineFriendship(context, nullptr, principalID);
}

bool FriendsClient::ClearRelationship(ProtocolCallContext* context, uint32_t principalID) {
  return mProtocol.CallClearRelationship(context, nullptr, principalID);
}

bool FriendsClient::GetDetailedList(ProtocolCallContext* context, uint8_t relationship, bool flag,
                                    qList<FriendData>* list) {
  return mProtocol.CallGetDetailedList(context, relationship, flag, list);
}

bool FriendsClient::GetDetailedFriends(ProtocolCallContext* context, qList<FriendData>* list) {
  return GetDetailedList(context, kFriend, false, list);
}

}  // namespace Dideze
