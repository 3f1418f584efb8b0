#pragma once

#include <map>

#include "backend/Held.h"
#include "backend/Service.h"
#include "middleware/backend/messaging/MessagingProtocol.h"

namespace Dideze {

/// Keeps each player's latest messages, which only that player may read and delete.
class MessagingService : public Service {
 public:
  using Letter = Held<TextMessage>;

  explicit MessagingService(BackEndServer& server);

  /// Gives the message an id and files it for its recipient.
  const Letter& Store(Letter letter);

 private:
  void GetMessagesHeaders(const MessageRecipient& owner, const ResultRange& range,
                          qList<UserMessage>* headers);
  void RetrieveMessages(const MessageRecipient& owner, const qList<uint32_t>& ids, bool,
                        qList<Letter>* letters);
  void DeleteMessages(const MessageRecipient& owner, const qList<uint32_t>& ids);

  void File(const Letter& letter);
  void Forget(const Letter& letter);
  /// Fails the call, and gives null, for anybody but the caller.
  qList<Letter>* OpenMailbox(const MessageRecipient& owner);

  std::map<uint32_t, qList<Letter>> mMailboxes;  ///< The newest message first.
  uint32_t mLastID = 0;
};

/// Takes messages in, and hands each at once to a recipient who is logged in.
class DeliveryService : public Service {
 public:
  DeliveryService(BackEndServer& server, MessagingService& messaging);

 private:
  void DeliverMessage(MessagingService::Letter letter);

  MessagingService& mMessaging;
};

}  // namespace Dideze
