#include "backend/services/MessagingService.h"

#include <algorithm>
#include <ranges>

#include "backend/BackEndServer.h"
#include "backend/services/FriendsService.h"

namespace Dideze {
namespace {

constexpr char kRecord[] = "letter";

// What is kept of a player's mail, and of what a player has sent.
constexpr size_t kMailboxSize = 100;
constexpr int kMaxFromOneSender = 5;
constexpr size_t kMaxSent = 100;
constexpr size_t kMaxLetterBytes = 4096;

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

void MessagingService::Store(Letter& letter) {
  letter.id = mLastID + 1;
  GetStorage().Put(kRecord, Storage::Pack(letter.id), Storage::Pack(letter));
  File(letter);
  MakeRoom(letter.senderID, letter.recipientID);
}

void MessagingService::File(const Letter& letter) {
  mLastID = letter.id;
  const Letter* filed = &(mLetters[letter.id] = letter);
  mReceived[letter.recipientID][letter.id] = mSent[letter.senderID][letter.id] = filed;
}

void MessagingService::Forget(uint32_t id) {
  const Letter& letter = mLetters.at(id);
  mReceived[letter.recipientID].erase(id);
  mSent[letter.senderID].erase(id);
  mLetters.erase(id);
  GetStorage().Erase(kRecord, Storage::Pack(id));
}

void MessagingService::MakeRoom(uint32_t senderID, uint32_t recipientID) {
  const Pile& mailbox = mReceived[recipientID];
  const auto isSenders = [=](const auto& item) { return item.second->senderID == senderID; };
  if (std::ranges::count_if(mailbox, isSenders) > kMaxFromOneSender) {
    Forget(std::ranges::find_if(mailbox, isSenders)->first);
  }
  if (mailbox.size() > kMailboxSize) {
    const auto& friends = *Server().FindService<FriendsService>();
    const auto oldest = std::ranges::find_if(mailbox, [&](const auto& item) {
      return !friends.AreFriends(item.second->senderID, recipientID);
    });
    Forget(oldest != mailbox.end() ? oldest->first : mailbox.begin()->first);
  }
  if (mSent[senderID].size() > kMaxSent) Forget(mSent[senderID].begin()->first);
}

const MessagingService::Pile* MessagingService::OpenMailbox(const MessageRecipient& owner) {
  if (owner.id != GetCallerPID()) return Refuse<const Pile*>(Result::kAccessDenied);
  return &mReceived[owner.id];
}

void MessagingService::GetMessagesHeaders(const MessageRecipient& owner, const ResultRange& range,
                                          qList<UserMessage>* headers) {
  const Pile* mailbox = OpenMailbox(owner);
  if (!mailbox) return;
  uint32_t index = 0;
  for (const auto& [id, letter] : *mailbox | std::views::reverse) {
    if (index++ >= range.offset && headers->size() < range.size) headers->push_back(*letter);
  }
}

void MessagingService::RetrieveMessages(const MessageRecipient& owner, const qList<uint32_t>& ids,
                                        bool, qList<Letter>* letters) {
  const Pile* mailbox = OpenMailbox(owner);
  if (!mailbox) return;
  for (const auto& [id, letter] : *mailbox | std::views::reverse) {
    if (std::ranges::count(ids, id) != 0) letters->push_back(*letter);
  }
}

void MessagingService::DeleteMessages(const MessageRecipient& owner, const qList<uint32_t>& ids) {
  const Pile* mailbox = OpenMailbox(owner);
  if (!mailbox) return;
  for (const uint32_t id : ids) {
    if (mailbox->contains(id)) Forget(id);
  }
}

DeliveryService::DeliveryService(BackEndServer& server, MessagingService& messaging)
    : Service(server, MessageDeliveryProtocolClient::kProtocolID), mMessaging(messaging) {
  DeclareMethod(MessageDeliveryProtocolClient::kDeliverMessage, &DeliveryService::DeliverMessage);
}

void DeliveryService::DeliverMessage(MessagingService::Letter letter) {
  if (letter.recipientType != MessageRecipient::kPrincipal ||
      !Server().GetAccounts().IsPlayer(letter.recipientID) ||
      Storage::Pack(letter).size() > kMaxLetterBytes) {
    return Refuse(Result::kInvalidArgument);
  }
  letter.senderID = GetCallerPID();
  letter.senderName = Server().GetAccounts().Find(GetCallerPID())->Alias();
  letter.time = DateTime::GetSystemTime();
  mMessaging.Store(letter);
  if (const auto* recipient = Server().FindLoginOf(letter.recipientID)) {
    Server().Push(*recipient, GetProtocolID(), MessageDeliveryProtocolClient::kDeliverMessage,
                  letter);
  }
}

}  // namespace Dideze
