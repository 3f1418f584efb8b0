#include "backend/services/MessagingService.h"

#include <algorithm>

#include "backend/BackEndServer.h"

namespace Dideze {
namespace {

constexpr char kRecord[] = "letter";
constexpr size_t kMailboxSize = 100;

bool IsAmong(const UserMessage& message, const qList<uint32_t>& ids) {
  return std::ranges::count(ids, message.id) != 0;
}

}  // namespace

MessagingService::MessagingService(BackEndServer& server)
    : Service(server, MessagingProtocolClient::kProtocolID) {
  using enum MessagingProtocolClient::Method;
  DeclareMethod(kGetMessagesHeaders, &MessagingService::GetMessagesHeaders);
  DeclareMethod(kRetrieveMessages, &MessagingService::RetrieveMessages);
  DeclareMethod(kDeleteMessages, &MessagingService::DeleteMessages);
  GetStorage().ForEach<uint32_t, Letter>(kRecord,
                                         [this](uint32_t, const Letter& letter) { File(letter); });
}

const MessagingService::Letter& MessagingService::Store(Letter letter) {
  qList<Letter>& mailbox = mMailboxes[letter.recipientID];
  if (mailbox.size() == kMailboxSize) {
    Forget(mailbox.back());
    mailbox.pop_back();
  }
  letter.id = mLastID + 1;
  GetStorage().Put(kRecord, Storage::Pack(letter.id), Storage::Pack(letter));
  File(letter);
  return mailbox.front();
}

void MessagingService::File(const Letter& letter) {
  mMailboxes[letter.recipientID].push_front(letter);
  mLastID = letter.id;
}

void MessagingService::Forget(const Letter& letter) {
  GetStorage().Erase(kRecord, Storage::Pack(letter.id));
}

qList<MessagingService::Letter>* MessagingService::OpenMailbox(const MessageRecipient& owner) {
  if (owner.id != GetCallerPID()) return Refuse<qList<Letter>*>(Result::kAccessDenied);
  return &mMailboxes[owner.id];
}

void MessagingService::GetMessagesHeaders(const MessageRecipient& owner, const ResultRange& range,
                                          qList<UserMessage>* headers) {
  const qList<Letter>* mailbox = OpenMailbox(owner);
  if (!mailbox) return;
  uint32_t index = 0;
  for (const Letter& letter : *mailbox) {
    if (index++ >= range.offset && headers->size() < range.size) headers->push_back(letter);
  }
}

void MessagingService::RetrieveMessages(const MessageRecipient& owner, const qList<uint32_t>& ids,
                                        bool, qList<Letter>* letters) {
  if (const qList<Letter>* mailbox = OpenMailbox(owner)) {
    std::ranges::copy_if(*mailbox, std::back_inserter(*letters),
                         [&](const Letter& letter) { return IsAmong(letter, ids); });
  }
}

void MessagingService::DeleteMessages(const MessageRecipient& owner, const qList<uint32_t>& ids) {
  if (qList<Letter>* mailbox = OpenMailbox(owner)) {
    mailbox->remove_if([&](const Letter& letter) {
      if (!IsAmong(letter, ids)) return false;
      Forget(letter);
      return true;
    });
  }
}

DeliveryService::DeliveryService(BackEndServer& server, MessagingService& messaging)
    : Service(server, MessageDeliveryProtocolClient::kProtocolID), mMessaging(messaging) {
  DeclareMethod(MessageDeliveryProtocolClient::kDeliverMessage, &DeliveryService::DeliverMessage);
}

void DeliveryService::DeliverMessage(MessagingService::Letter letter) {
  if (letter.recipientType != MessageRecipient::kPrincipal ||
      !Server().GetAccounts().IsPlayer(letter.recipientID)) {
    return Refuse(Result::kInvalidArgument);
  }
  letter.senderID = GetCallerPID();
  letter.senderName = Server().GetAccounts().Find(GetCallerPID())->Alias();
  letter.time = DateTime::GetSystemTime();
  const MessagingService::Letter& stored = mMessaging.Store(letter);
  if (const auto* recipient = Server().FindLoginOf(letter.recipientID)) {
    Server().Push(*recipient, GetProtocolID(), MessageDeliveryProtocolClient::kDeliverMessage,
                  stored);
  }
}

}  // namespace Dideze
