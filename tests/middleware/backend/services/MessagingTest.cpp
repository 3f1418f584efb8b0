#include "middleware/backend/messaging/MessagingClient.h"
#include "middleware/backend/messaging/NotificationEventManager.h"
#include "middleware/backend/services/ServiceTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const Bytes kHeader = U32(1) + U32(2) + U32(3) + U32(4) + U32(5) + U32(6) + U32(0) + U32(7) +
                      U32(8) + Text("a") + Text("b");
const Bytes kTextMessage = Held("TextMessage", kHeader + Text("hello"));

struct Inbox : MessagingNotificationHandler {
  void DeliverInstantMessage(const DataHolder& message) override {
    messages.push_back(Encoded(message.Clone()));
  }
  std::vector<Bytes> messages;
};

class MessagingTest : public ServiceTest {
 protected:
  MessagingTest() {
    Bind(mClient);
    mClient.RegisterMessagingNotificationHandler(&mInbox);
  }

  Inbox mInbox;
  MessagingClient mClient{true};
};

TEST_F(MessagingTest, RequestsHaveTheirWireForm) {
  auto text = std::make_unique<TextMessage>();
  text->id = 1;
  text->subject = "a";
  text->body = "hello";
  const CustomDataHolder<UserMessage> message(std::move(text));
  const Bytes sent = U32(1) + U32(55) + U32(1) + Bytes(16) + U32(900) + U32(3) + Text("a") +
                     Text("") + Text("hello");
  const Bytes self = U32(kPrincipalID) + U32(1);
  qList<UserMessage> headers(3);
  qList<DataHolder> messages;
  ExpectCalls({
      {[&] {
         return mClient.DeliverMessage(&mContext, {55, 1}, message, 3, 900);
       },
       27,
       1,
       Held("TextMessage", sent),
       {}},
      {[&] {
         return mClient.GetMessageHeaders(&mContext, {0, 20}, &headers);
       },
       23, 3, self + U32(0) + U32(20), U32(1) + kHeader},
      {[&] { return mClient.RetrieveMessages(&mContext, {}, &messages, true); }, 23, 5,
       self + U32(0) + Bytes{1}, U32(1) + kTextMessage},
      {[&] {
         return mClient.DeleteMessages(&mContext, {8, 9});
       },
       23,
       6,
       self + U32(2) + U32(8) + U32(9),
       {}},
  });
  ASSERT_EQ(headers.size(), 1u);
  EXPECT_EQ(Encoded(headers.front()), kHeader);
  EXPECT_EQ(headers.front().time.GetValue(), 6u);
  ASSERT_EQ(messages.size(), 1u);
  ASSERT_TRUE(messages.front().As<TextMessage>());
  EXPECT_EQ(messages.front().As<TextMessage>()->body, "hello");
  EXPECT_TRUE(messages.front()->IsAKindOf("Data") && !messages.front()->IsA("UserMessage"));
  EXPECT_FALSE(mClient.DeliverMessage(&mContext, {55, 1}, {}, 0, 0));
}

TEST_F(MessagingTest, OnlyUserMessagesFromTheBackEndReachTheHandler) {
  Push(27, 1, kTextMessage, Connect(mLocal, mStranger));

  Push(27, 1, Held("Mystery", U32(1)));
  ExpectAcknowledged(27, 1);
  EXPECT_THAT(mLog.Take(),
              ElementsAre(testing::EndsWith("Prototype for Data of type Mystery wasn't found")));

  ASSERT_TRUE(AnyDataAdapter::GetInstance().RegisterPrototype(std::make_unique<Data>()));
  Push(27, 1, Held("Data", {}));
  ExpectAcknowledged(27, 1);
  EXPECT_TRUE(AnyDataAdapter::GetInstance().UnregisterPrototype("Data"));
  EXPECT_THAT(mInbox.messages, IsEmpty());

  Push(27, 1, kTextMessage);
  ExpectAcknowledged(27, 1);
  mClient.RegisterMessagingNotificationHandler(nullptr);
  Push(27, 1, kTextMessage);
  ExpectAcknowledged(27, 1);
  EXPECT_THAT(mInbox.messages, ElementsAre(kTextMessage));
}

TEST_F(MessagingTest, ADynamicPrototypeStandsInForUnknownData) {
  AnyDataAdapter& adapter = AnyDataAdapter::GetInstance();
  EXPECT_FALSE(adapter.UnregisterPrototype("DynamicData"));
  ASSERT_TRUE(adapter.RegisterPrototype(std::make_unique<DynamicData>()));
  DataHolder data;
  EXPECT_TRUE(Decode(Held("Mystery", U32(1)), data));
  EXPECT_EQ(Encoded(data.Clone()), Held("Mystery", U32(1)));
  adapter.UnregisterPrototype("DynamicData");
}

TEST_F(MessagingTest, ASecondClientOfOneLoginIsRefused) {
  MessagingClient second(false);
  EXPECT_FALSE(second.Bind(&mLogin));
  EXPECT_THAT(mLog.Take(),
              ElementsAre("MessagingClient: Failed to register MessagingProtocolClient protocol"));
}

TEST_F(ServiceTest, WithoutDeliveryOnlyStoredMessagesAreServed) {
  MessagingClient client(false);
  Bind(client);
  EXPECT_TRUE(Broker().GetProtocol(23));
  EXPECT_FALSE(Broker().GetProtocol(27) || Broker().GetProtocol(0x80 + 27));
}

struct EventRecorder : NotificationEventHandler {
  void ProcessNotificationEvent(const NotificationEvent& event) override {
    events.push_back(event);
  }
  std::vector<NotificationEvent> events;
};

TEST_F(ServiceTest, NotificationsAreAnsweredAndReachTheHandlersThroughAClone) {
  NotificationEventManager manager;
  const Ref<Protocol> clone = manager.Clone();
  Broker().RegisterProtocol(clone.Get());
  const Bytes event = U32(1) + U32(2) + U32(3) + U32(4) + Text("news");
  Push(14, 1, event);
  ExpectAcknowledged(14, 1);

  EventRecorder recorder;
  manager.RegisterHandler(&recorder);
  manager.RegisterHandler(&recorder);
  Push(14, 1, event);
  Push(14, 2, event);
  ExpectAcknowledged(14, 1);
  manager.UnregisterHandler(&recorder);
  Push(14, 1, event);
  EXPECT_THAT(recorder.events, ElementsAre(testing::FieldsAre(1, 2, 3, 4, "news")));
}

}  // namespace
}  // namespace Dideze
