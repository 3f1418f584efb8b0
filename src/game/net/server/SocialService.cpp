#include "game/net/server/SocialService.h"

#include <algorithm>
#include <charconv>

#include "engine/obj/ObjPtr.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/Locale.h"
#include "game/net/server/Server.h"
#include "middleware/backend/console/NintendoClient.h"

using Dideze::CallContext;
using Dideze::FriendsClient;
using Dideze::NintendoClient;
using Dideze::ProtocolCallContext;

namespace {

constexpr uint32_t kMaxMessages = 20;

String FriendKeyText(uint32_t principalID) {
  return MakeString("%012llu", NintendoClient::PrincipalIDToFriendKey(principalID));
}

/// 0 for a text that is no friend key.
uint32_t PrincipalOf(std::string_view friendKey) {
  uint64_t key = 0;
  const char* end = friendKey.data() + friendKey.size();
  const bool isNumber = std::from_chars(friendKey.data(), end, key).ptr == end;
  return isNumber ? NintendoClient::FriendKeyToPrincipalID(key) : 0;
}

}  // namespace

/// A call whose end is reported. What it fetches goes into its requester's vector, the target,
/// which it leaves alone once the requester is gone.
class SocialService::Request {
 public:
  Request(const void* target, Vtn::Object* requester)
      : mTarget(target), mRequester(nullptr, requester) {}
  virtual ~Request() = default;

  const void* Target() const { return mTarget; }
  virtual bool IsFinished() { return !mCall.CallIsInProgress(); }

  void Report() {
    if (!mRequester) return;
    if (Succeeded()) Fill();
    mRequester->Handle(PlatformMgrOpCompleteMsg(Succeeded()), false);
  }

 protected:
  /// A subclass abandons it as it dies, since the answer goes into the subclass.
  ProtocolCallContext& Call() { return mCall; }
  bool Succeeded() const { return mCall.GetState() == CallContext::CallSuccess; }

 private:
  virtual void Fill() {}

  const void* mTarget;
  ObjPtr<Vtn::Object> mRequester;
  ProtocolCallContext mCall;
};

class SocialService::FriendshipRequest : public Request {
 public:
  explicit FriendshipRequest(Vtn::Object* requester) : Request(this, requester) {}

  bool Start(FriendsClient& client, Friendship change, uint32_t other) {
    switch (change) {
      case Friendship::kAdd:
        return client.AddFriend(&Call(), other, 0, "");
      case Friendship::kAccept:
        return client.AcceptFriendship(&Call(), other);
      case Friendship::kDecline:
        return client.DeclineFriendship(&Call(), other);
      case Friendship::kRemove:
        return client.ClearRelationship(&Call(), other);
    }
    return false;
  }
};

class SocialService::FriendEnumeration : public Request {
 public:
  FriendEnumeration(FriendsClient& client, FriendType type, std::vector<Friend>& friends,
                    Vtn::Object* requester)
      : Request(&friends, requester), mType(type), mFriends(friends) {
    const uint8_t relationship =
        type == kPendingFriends ? FriendsClient::kPending : FriendsClient::kFriend;
    client.GetDetailedList(&Call(), relationship, false, &mAnswer);
  }
  ~FriendEnumeration() override { Call().Abandon(); }

 private:
  void Fill() override {
    for (const Dideze::FriendData& data : mAnswer) {
      if (mType == kOnlineFriends && data.status == FriendsClient::kOfflineStatus) continue;
      mFriends.push_back({FriendKeyText(data.principalID), data.name.Str()});
    }
  }

  FriendType mType;
  std::vector<Friend>& mFriends;
  Dideze::qList<Dideze::FriendData> mAnswer;
};

/// Asks for the headers, and then for the messages that they name.
class SocialService::MessageEnumeration : public Request {
 public:
  MessageEnumeration(const Server& server, std::vector<OnlineMessage>& messages,
                     Vtn::Object* requester)
      : Request(&messages, requester), mServer(server), mMessages(messages) {
    server.GetMessagingClient()->GetMessageHeaders(&Call(), {0, kMaxMessages}, &mHeaders);
  }
  ~MessageEnumeration() override { Call().Abandon(); }

  bool IsFinished() override {
    if (Succeeded() && !mHeaders.empty()) RetrieveMessages();
    return Request::IsFinished();
  }

 private:
  void RetrieveMessages() {
    Dideze::qList<uint32_t> ids;
    for (const Dideze::UserMessage& header : std::exchange(mHeaders, {})) ids.push_back(header.id);
    Call().Reset();
    if (Dideze::MessagingClient* client = mServer.GetMessagingClient()) {
      client->RetrieveMessages(&Call(), ids, &mAnswer, true);
    }
  }

  void Fill() override {
    for (const Dideze::DataHolder& holder : mAnswer) {
      const auto* text = holder.As<Dideze::TextMessage>();
      if (!text) continue;
      mMessages.push_back({text->id, text->senderID, text->senderName.Str(),
                           UTF8toASCII(text->subject), UTF8toASCII(text->body)});
    }
  }

  const Server& mServer;
  std::vector<OnlineMessage>& mMessages;
  Dideze::qList<Dideze::UserMessage> mHeaders;
  Dideze::qList<Dideze::DataHolder> mAnswer;
};

SocialService::SocialService(const Server& server) : mServer(server) {
  ThePlatformMgr->SetOnlineService(this);
}

SocialService::~SocialService() { ThePlatformMgr->SetOnlineService(nullptr); }

// One a frame, since its requester may start others.
void SocialService::Poll() {
  const auto found = std::ranges::find_if(mRequests, &Request::IsFinished);
  if (found == mRequests.end()) return;
  const std::unique_ptr<Request> finished = std::move(*found);
  mRequests.erase(found);
  finished->Report();
}

void SocialService::Begin(std::unique_ptr<Request> request) {
  mRequests.remove_if([&](const auto& other) { return other->Target() == request->Target(); });
  mRequests.push_back(std::move(request));
}

bool SocialService::IsAvailable() const { return mServer.HasAddress(); }

String SocialService::LoginName() const {
  return mServer.IsConnected() ? mServer.GetLoginName() : "";
}

String SocialService::FriendKey() const {
  return mServer.IsConnected() ? FriendKeyText(mServer.GetPlayerID(0)) : "";
}

bool SocialService::EnumerateFriends(FriendType type, std::vector<Friend>& friends,
                                     Vtn::Object* requester) {
  FriendsClient* client = mServer.GetFriendsClient();
  if (client) Begin(std::make_unique<FriendEnumeration>(*client, type, friends, requester));
  return client;
}

bool SocialService::ChangeFriendship(Friendship change, std::string_view friendKey,
                                     Vtn::Object* requester) {
  FriendsClient* client = mServer.GetFriendsClient();
  const uint32_t other = client ? PrincipalOf(friendKey) : 0;
  if (other == 0) return false;
  auto request = std::make_unique<FriendshipRequest>(requester);
  if (!request->Start(*client, change, other)) return false;
  Begin(std::move(request));
  return true;
}

bool SocialService::EnumerateMessages(std::vector<OnlineMessage>& messages,
                                      Vtn::Object* requester) {
  if (!mServer.IsConnected()) return false;
  Begin(std::make_unique<MessageEnumeration>(mServer, messages, requester));
  return true;
}

void SocialService::DeleteMessage(uint32_t id) {
  ProtocolCallContext call;
  if (Dideze::MessagingClient* client = mServer.GetMessagingClient()) {
    client->DeleteMessages(&call, {id});
  }
}

void SocialService::SendMessage(const Friend& to, std::string_view subject, std::string_view body) {
  Dideze::MessagingClient* client = mServer.GetMessagingClient();
  if (!client) return;
  auto message = std::make_unique<Dideze::TextMessage>();
  message->subject = Dideze::String(subject);
  message->body = Dideze::String(body);
  ProtocolCallContext call;
  client->DeliverMessage(&call, {PrincipalOf(to.name), Dideze::MessageRecipient::kPrincipal},
                         std::move(message), 0, 0);
}
