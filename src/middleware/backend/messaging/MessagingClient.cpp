#include "middleware/backend/messaging/MessagingClient.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

MessageDeliveryServer::MessageDeliveryServer(const ServiceClient* client) : mClient(client) {
  DeclareMethod(MessageDeliveryProtocolClient::kDeliverMessage,
                &MessageDeliveryServer::DeliverMessage);
}

void MessageDeliveryServer::RegisterMessagingNotificationHandler(
    MessagingNotificationHandler* handler) {
  ScopedCS lock(Scheduler::SystemLock());
  mHandler = handler;
}

void MessageDeliveryServer::DeliverMessage(const DataHolder& message) {
  const Credentials* login = mClient ? mClient->GetCredentials() : nullptr;
  if (!login || !login->IsOwnConnection(GetIncomingConnection())) return;
  if (mHandler && message.As<UserMessage>()) mHandler->DeliverInstantMessage(message);
}

MessagingClient::MessagingClient(bool deliveryEnabled)
    : ServiceClient(Type::Messaging), mDeliveryEnabled(deliveryEnabled) {
  AnyDataAdapter::Register();
  if (!mDeliveryEnabled) return;
  AnyDataAdapter::GetInstance().RegisterPrototype(std::make_unique<UserMessage>());
  AnyDataAdapter::GetInstance().RegisterPrototype(std::make_unique<TextMessage>());
}

MessagingClient::~MessagingClient() {
  UnregisterProtocols();
  AnyDataAdapter::GetInstance().UnregisterPrototype(UserMessage::kTypeName);
  AnyDataAdapter::GetInstance().UnregisterPrototype(TextMessage::kTypeName);
}

bool MessagingClient::RegisterProtocols() {
  if (!RegisterOrLog(&mMessagingProtocol, "MessagingProtocolClient")) return false;
  return !mDeliveryEnabled || (RegisterOrLog(&mDeliveryServer, "MessageDeliveryServer") &&
                               RegisterOrLog(&mDeliveryProtocol, "MessageDeliveryClient"));
}

bool MessagingClient::RegisterOrLog(Protocol* protocol, const char* name) {
  if (RegisterProtocol(protocol)) return true;
  _QLOG(EventLog::Always, "MessagingClient: Failed to register %s protocol", name);
  return false;
}

void MessagingClient::RegisterMessagingNotificationHandler(MessagingNotificationHandler* handler) {
  mDeliveryServer.RegisterMessagingNotificationHandler(handler);
}

MessageRecipient MessagingClient::GetOwnRecipient() const {
  ScopedCS lock(Scheduler::SystemLock());
  const Credentials* login = GetCredentials();
  return {login ? login->GetPrincipalID() : 0, MessageRecipient::kPrincipal};
}

bool MessagingClient::DeliverMessage(ProtocolCallContext* context,
                                     const MessageRecipient& recipient,
                                     const CustomDataHolder<UserMessage>& message,
                                     uint32_t firstNumber, uint32_t secondNumber) {
  if (!message.Get()) return false;
  message->recipientID = recipient.id;
  message->recipientType = recipient.type;
  message->firstNumber = firstNumber;
  message->secondNumber = secondNumber;
  return mDeliveryProtocol.CallDeliverMessage(context, message);
}

bool MessagingClient::GetMessageHeaders(ProtocolCallContext* context, const ResultRange& range,
                                        qList<UserMessage>* headers) {
  return mMessagingProtocol.CallGetMessagesHeaders(context, GetOwnRecipient(), range, headers);
}

bool MessagingClient::RetrieveMessages(ProtocolCallContext* context, const qList<uint32_t>& ids,
                                       qList<DataHolder>* messages, bool flag) {
  return mMessagingProtocol.CallRetrieveMessages(context, GetOwnRecipient(), ids, flag, messages);
}

bool MessagingClient::DeleteMessages(ProtocolCallContext* context, const qList<uint32_t>& ids) {
  return mMessagingProtocol.CallDeleteMessages(context, GetOwnRecipient(), ids);
}

}  // namespace Dideze
