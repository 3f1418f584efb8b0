#pragma once

#include <map>

#include "backend/Held.h"
#include "backend/Service.h"
#include "middleware/backend/messaging/MessagingProtocol.h"

namespace Dideze {

/// Keeps each player's latest messages, which only that player may read and delete. Nobody can fill
/// another's mailbox, and those of friends stay there the longest.
class MessagingService : public Service {
 public:
  using Letter = Held<TextMessage>;

  explicit MessagingService(BackEndServer& server);

  /// Gives the message an id and files it for its recipient.
  void Store(Letter& letter);

 private:
  void GetMessagesHeaders(const MessageRecipient& owner, const ResultRange& range,
                          qList<UserMessage>* headers);
  void RetrieveMessages(const MessageRecipient& owner, const qList<uint32_t>& ids, bool,
                        qList<Letter>* letters);
  void DeleteMessages(const MessageRecipient& owner, const qList<uint32_t>& ids);

  /// By id, and so the oldest first.
  using Pile = std::map<uint32_t, const Letter*>;

  void File(const Letter& letter);
  void Forget(uint32_t id);
  void MakeRoom(uint32_t senderID, uint32_t recipientID);
  /// Fails the call, and gives null, for anybody but the caller.
  const Pile* OpenMailbox(const MessageRecipient& owner);

  std::map<uint32_t, Letter> mLetters;  ///< By id.
  std::map<uint32_t, Pile> mReceived;   ///< By player.
  std::map<uint32_t, Pile> mSent;       ///< By player.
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
