#pragma once

#include <cstdint>
#include <vector>

#include "engine/system/String.h"

namespace Vtn {
class Object;
}

/// Another player of the online service. A value.
struct Friend {
  const String& GetUsername() const { return username; }

  String name;      ///< The friend key, in twelve digits.
  String username;  ///< The full login name. Show only what PlatformMgr::ConvertUsername leaves.
};

/// A message that another player has left with the online service. A value.
struct OnlineMessage {
  uint32_t id = 0;
  uint32_t senderID = 0;
  String senderName;  ///< The full login name.
  String subject;
  String body;
};

/// What the platform manager needs of the login to the online service, which the network layer
/// lends it. The calls do nothing while logged out; PlatformMgr describes them.
class OnlineService {
 public:
  enum FriendType : int { kAllFriends = 0, kOnlineFriends = 1, kPendingFriends = 2 };
  enum class Friendship { kAdd, kAccept, kDecline, kRemove };

  /// Whether there is a service to log in to.
  virtual bool IsAvailable() const = 0;
  /// Both are empty while logged out.
  virtual String LoginName() const = 0;
  virtual String FriendKey() const = 0;

  virtual bool EnumerateFriends(FriendType type, std::vector<Friend>& friends,
                                Vtn::Object* requester) = 0;
  virtual bool ChangeFriendship(Friendship change, std::string_view friendKey,
                                Vtn::Object* requester) = 0;

  virtual bool EnumerateMessages(std::vector<OnlineMessage>& messages, Vtn::Object* requester) = 0;
  virtual void DeleteMessage(uint32_t id) = 0;
  /// The texts are UTF-8.
  virtual void SendMessage(const Friend& to, std::string_view subject, std::string_view body) = 0;
  /// Whether a message has come since the last call.
  virtual bool TakeNewMessage() = 0;

 protected:
  ~OnlineService() = default;
};
