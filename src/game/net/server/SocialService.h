#pragma once

#include <atomic>
#include <list>
#include <memory>

#include "engine/os/user/OnlineService.h"
#include "middleware/backend/messaging/MessagingClient.h"
#include "middleware/backend/services/FriendsClient.h"

class Server;

/// Serves the platform manager's friends and messages through the login, for as long as it lives.
/// Owned by the Server.
class SocialService : public OnlineService, public Dideze::MessagingNotificationHandler {
 public:
  explicit SocialService(const Server& server);
  ~SocialService() override;

  /// Hands over the answers that have come.
  void Poll();

  bool IsAvailable() const override;
  String LoginName() const override;
  String FriendKey() const override;

  bool EnumerateFriends(FriendType type, std::vector<Friend>& friends,
                        Vtn::Object* requester) override;
  bool ChangeFriendship(Friendship change, std::string_view friendKey,
                        Vtn::Object* requester) override;

  bool EnumerateMessages(std::vector<OnlineMessage>& messages, Vtn::Object* requester) override;
  void DeleteMessage(uint32_t id) override;
  void SendMessage(const Friend& to, std::string_view subject, std::string_view body) override;
  bool TakeNewMessage() override { return mHasNewMessage.exchange(false); }

 private:
  class Request;
  class FriendshipRequest;
  class FriendEnumeration;
  class MessageEnumeration;

  void DeliverInstantMessage(const Dideze::DataHolder&) override { mHasNewMessage = true; }
  void Begin(std::unique_ptr<Request> request);

  const Server& mServer;
  std::list<std::unique_ptr<Request>> mRequests;
  std::atomic<bool> mHasNewMessage = false;
};
