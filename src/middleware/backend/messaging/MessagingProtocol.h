#pragma once

#include "middleware/backend/data/Data.h"
#include "middleware/backend/services/ServiceProtocol.h"
#include "middleware/base/Containers.h"

namespace Dideze {

/// A message from one player to another. The client fills in the recipient and the two numbers,
/// and the service the id, the sender and the time.
struct UserMessage : DataKind<UserMessage> {
  static constexpr const char* kTypeName = "UserMessage";

  uint32_t id = 0;
  uint32_t recipientID = 0;
  uint32_t recipientType = 0;
  uint32_t value = 0;
  uint32_t senderID = 0;
  DateTime time;
  uint32_t secondNumber = 0;
  uint32_t firstNumber = 0;
  String subject;
  String senderName;

  static constexpr std::tuple kFields{
      &UserMessage::id,           &UserMessage::recipientID, &UserMessage::recipientType,
      &UserMessage::value,        &UserMessage::senderID,    &UserMessage::time,
      &UserMessage::secondNumber, &UserMessage::firstNumber, &UserMessage::subject,
      &UserMessage::senderName};
};

struct TextMessage : DataKind<TextMessage, UserMessage> {
  static constexpr const char* kTypeName = "TextMessage";

  String body;
  static constexpr std::tuple kFields{&TextMessage::body};
};

struct MessageRecipient {
  /// The type of a recipient who is one player.
  static constexpr uint32_t kPrincipal = 1;

  uint32_t id = 0;
  uint32_t type = 0;
  static constexpr std::tuple kFields{&MessageRecipient::id, &MessageRecipient::type};
};

/// The requests about stored messages. Owned by the MessagingClient.
class MessagingProtocolClient : public ServiceProtocol<ClientProtocol, 23> {
 public:
  enum Method : uint32_t { kGetMessagesHeaders = 3, kRetrieveMessages = 5, kDeleteMessages = 6 };

  MessagingProtocolClient() {
    DeclareResults<DataHolder, qList<uint32_t>>({1});
    DeclareResults<uint32_t>({2, 7});
    DeclareResults<qList<DataHolder>>({4});
  }

  bool CallGetMessagesHeaders(ProtocolCallContext* context, const MessageRecipient& recipient,
                              const ResultRange& range, qList<UserMessage>* headers) {
    return Call(context, kGetMessagesHeaders, recipient, range, headers);
  }
  bool CallRetrieveMessages(ProtocolCallContext* context, const MessageRecipient& recipient,
                            const qList<uint32_t>& ids, bool flag, qList<DataHolder>* messages) {
    return Call(context, kRetrieveMessages, recipient, ids, flag, messages);
  }
  bool CallDeleteMessages(ProtocolCallContext* context, const MessageRecipient& recipient,
                          const qList<uint32_t>& ids) {
    return Call(context, kDeleteMessages, recipient, ids);
  }
};

/// Sends messages. The back end delivers them by the same method. Owned by the MessagingClient.
class MessageDeliveryProtocolClient : public ServiceProtocol<ClientProtocol, 27> {
 public:
  enum Method : uint32_t { kDeliverMessage = 1 };

  bool CallDeliverMessage(ProtocolCallContext* context, const DataHolder& message) {
    return Call(context, kDeliverMessage, message);
  }
};

}  // namespace Dideze
