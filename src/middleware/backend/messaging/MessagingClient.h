#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/messaging/MessagingProtocol.h"

namespace Dideze {

class MessagingNotificationHandler : public VirtualRootObject {
 public:
  /// Called under the system lock with a kind of UserMessage, which lasts only for the call.
  virtual void DeliverInstantMessage(const DataHolder& message) = 0;
};

/// Takes the messages that the back end delivers as they arrive. Owned by the MessagingClient.
class MessageDeliveryServer
    : public ServiceProtocol<ServerProtocol, MessageDeliveryProtocolClient::kProtocolID> {
 public:
  /// Only deliveries over the connections of the client's login reach the handler.
  explicit MessageDeliveryServer(const ServiceClient* client);

  void RegisterMessagingNotificationHandler(MessagingNotificationHandler* handler);
  /// The copy has neither a client nor a handler.
  Ref<Protocol> Clone() const override { return MakeRef<MessageDeliveryServer>(nullptr); }

 private:
  void DeliverMessage(const DataHolder& message);

  const ServiceClient* mClient;
  MessagingNotificationHandler* mHandler = nullptr;
};

/// Sends messages to other players, and reads those that are stored for the logged-in one. Owned by
/// the host; safe on any thread. Each operation returns whether its request was sent.
class MessagingClient : public ServiceClient {
 public:
  /// Without delivery, the client can neither send messages nor be told of them.
  explicit MessagingClient(bool deliveryEnabled);
  ~MessagingClient() override;

  /// The handler is lent; null removes it.
  void RegisterMessagingNotificationHandler(MessagingNotificationHandler* handler);

  /// Writes the recipient and the two numbers into the message, and sends it.
  bool DeliverMessage(ProtocolCallContext* context, const MessageRecipient& recipient,
                      const CustomDataHolder<UserMessage>& message, uint32_t firstNumber,
                      uint32_t secondNumber);
  bool GetMessageHeaders(ProtocolCallContext* context, const ResultRange& range,
                         qList<UserMessage>* headers);
  bool RetrieveMessages(ProtocolCallContext* context, const qList<uint32_t>& ids,
                        qList<DataHolder>* messages, bool flag);
  bool DeleteMessages(ProtocolCallContext* context, const qList<uint32_t>& ids);

 private:
  bool RegisterProtocols() override;
  bool RegisterOrLog(Protocol* protocol, const char* name);
  MessageRecipient GetOwnRecipient() const;

  MessagingProtocolClient mMessagingProtocol;
  MessageDeliveryServer mDeliveryServer{this};
  MessageDeliveryProtocolClient mDeliveryProtocol;
  bool mDeliveryEnabled;
};

}  // namespace Dideze
