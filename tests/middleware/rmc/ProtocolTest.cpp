#include "middleware/core/SecurityContextManager.h"
#include "middleware/rmc/ClientProtocol.h"
#include "middleware/rmc/ProtocolRequestBroker.h"
#include "middleware/rmc/ServerProtocol.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

constexpr uint8_t kProtocolID = 10;
enum Method : uint32_t { kDouble = 1, kWhoAmI, kPing, kSlow };

class Server : public ServerProtocol {
 public:
  Server() : ServerProtocol(0) {
    SetProtocolID(kProtocolID);
    DeclareMethod(kDouble, &Server::Double);
    DeclareMethod(kWhoAmI, &Server::WhoAmI);
    DeclareMethod(kPing, &Server::Ping);
    DeclareMethod(kSlow, &Server::Slow);
  }

  int calls = 0;
  std::function<void()> onPing = [] {};

 private:
  void Double(uint16_t value, uint16_t* doubled, String* text) {
    ++calls;
    if (value == 0) SetCallError(Result::kInvalidArgument);
    *doubled = value * 2;
    *text = "done";
  }
  uint32_t WhoAmI() { return SecurityContextManager::StaticGetCurrentPID(); }
  void Ping() {
    ++calls;
    onPing();
  }
  void Slow() {
    if (GetCurrentOperation()->GetAttemptCount() == 1)
      GetCurrentOperation()->PostponeOperation(500);
  }
};

/// The broker's messages go over a real connection to a station that only records them.
class ProtocolTest : public TransportTest {
 protected:
  ProtocolTest() {
    mClient.SetProtocolID(kProtocolID);
    mClient.SetOutgoingConnection(mConnection);
    mBroker.RegisterProtocol(&mClient);
    mBroker.RegisterProtocol(&mServer);
  }

  void Receive(Bytes payload, EndPoint* from = nullptr) {
    Message message;
    message.AppendRaw(payload.data(), payload.size());
    mBroker.Receive(from ? from : mConnection, message.GetBuffer());
    Dispatch();
  }
  std::vector<Bytes> TakeSent() {
    RunFor(100);
    return std::exchange(mRemote.received, {});
  }
  uint8_t StartDouble() {
    EXPECT_TRUE(mClient.Call(&mContext, kDouble, uint16_t{4}, &mDoubled, &mText));
    return mContext.GetID();
  }

  TestStation mLocal;
  TestStation mRemote;
  EndPoint* mConnection = Connect(mLocal, mRemote);
  ProtocolRequestBroker mBroker;
  ClientProtocol mClient{0};
  Server mServer;
  uint16_t mDoubled = 0;
  String mText;
  ProtocolCallContext mContext;
};

TEST_F(ProtocolTest, RequestsAndResponsesHaveTheirWireForm) {
  ASSERT_TRUE(mClient.Call(&mContext, kPing));
  const uint8_t id = mContext.GetID();
  EXPECT_THAT(TakeSent(), testing::ElementsAre(Bytes{9, 0, 0, 0, 0x8A, id, 0, 0, 0, 3, 0, 0, 0}));
  Receive({0x8A, 1, 0, 0, 0, 3, 0, 0, 0});
  EXPECT_THAT(TakeSent(),
              testing::ElementsAre(Bytes{10, 0, 0, 0, 10, 1, 1, 0, 0, 0, 3, 0x80, 0, 0}));
  mLog.Allow("unknown protocol (ID 20, Type server)");
  Receive({0x94, 1, 0, 0, 0, 3, 0, 0, 0});
  EXPECT_THAT(TakeSent(),
              testing::ElementsAre(Bytes{10, 0, 0, 0, 20, 0, 2, 0, 1, 0x80, 1, 0, 0, 0}));
}

TEST_F(ProtocolTest, SomeRequestsAreNotAnswered) {
  Receive({0x81, 1, 0, 0, 0, 3, 0, 0, 0});
  Receive({0x8A, 1, 0, 0, 0, 99, 0, 0, 0});
  mServer.SetFlag(Protocol::NoResponse);
  Receive({0x8A, 1, 0, 0, 0, kPing, 0, 0, 0});
  EXPECT_EQ(mServer.calls, 1);
  EXPECT_THAT(TakeSent(), testing::IsEmpty());
}

TEST_F(ProtocolTest, ARequestThatIsCutShortFailsWithoutRunning) {
  Receive({0x8A, 1, 0, 0, 0, kDouble, 0, 0, 0, 4});
  EXPECT_EQ(mServer.calls, 0);
  EXPECT_THAT(mLog.Take(), testing::Contains(testing::HasSubstr("Error processing message")));
  EXPECT_THAT(TakeSent(),
              testing::ElementsAre(Bytes{10, 0, 0, 0, 10, 0, 15, 0, 1, 0x80, 1, 0, 0, 0}));
}

TEST_F(ProtocolTest, APostponedRequestIsAnsweredOnce) {
  Receive({0x8A, 1, 0, 0, 0, kSlow, 0, 0, 0});
  EXPECT_THAT(TakeSent(), testing::IsEmpty());
  RunFor(500);
  EXPECT_THAT(TakeSent(), testing::SizeIs(1));
}

TEST_F(ProtocolTest, ARequestIsAnsweredAlthoughAnotherMessageWasHandledInsideIt) {
  mServer.onPing = [&] { Receive({0x81, 2, 0, 0, 0, kPing, 0, 0, 0}); };
  Receive({0x8A, 1, 0, 0, 0, kPing, 0, 0, 0});
  EXPECT_THAT(TakeSent(), testing::SizeIs(1));
}

TEST_F(ProtocolTest, ResultsAreWrittenOnlyFromTheWholeMatchingResponse) {
  mLog.Allow("limit is exceeded");
  mLog.Allow("Error processing message");
  Receive({10, 1, StartDouble(), 0, 0, 0, kPing, 0x80, 0, 0, 8, 0, 1, 0, 0});
  EXPECT_EQ(mContext.GetOutcome(), Result::kNotImplemented);
  Receive({10, 1, StartDouble(), 0, 0, 0, kDouble, 0x80, 0, 0, 8, 0, 9, 0});
  EXPECT_EQ(mContext.GetOutcome(), Result::kBufferOverflow);
  EXPECT_EQ(mDoubled, 0);

  Bytes response{10, 2, StartDouble(), 0, 0, 0, kDouble, 0x80, 0, 0, 8, 0, 2, 0, 'x', 0};
  TestStation stranger;
  Receive(response, Connect(mLocal, stranger));
  ClientProtocol other(0);
  other.SetProtocolID(12);
  mBroker.RegisterProtocol(&other);
  response[0] = 12;
  Receive(response);
  EXPECT_TRUE(mContext.CallIsInProgress());

  response[0] = kProtocolID;
  Receive(response);
  EXPECT_EQ(mContext.GetState(), CallContext::CallSuccess);
  EXPECT_EQ(mDoubled, 8);
  EXPECT_EQ(mText, "x");
}

TEST_F(ProtocolTest, ALostConnectionFailsItsCalls) {
  bool succeeded = true;
  qResult failure;
  mContext.SetFailureOutputs(&succeeded, &failure);
  StartDouble();
  mBroker.FaultDetection(mConnection, EndPoint::kPeerLost);
  EXPECT_FALSE(succeeded);
  EXPECT_EQ(failure, Result::kOperationAborted);
}

TEST_F(ProtocolTest, ALoopbackCallCompletesAtOnce) {
  mClient.UseLocalLoopback(77, 5);
  StartDouble();
  EXPECT_EQ(mDoubled, 8);
  uint32_t pid = 0;
  EXPECT_TRUE(mClient.Call(&mContext, kWhoAmI, &pid));
  EXPECT_EQ(pid, 77u);
  EXPECT_FALSE(mClient.Call(&mContext, kDouble, uint16_t{0}, &mDoubled, &mText));
  EXPECT_EQ(mContext.GetOutcome(), Result::kInvalidArgument);

  Server rival;
  EXPECT_FALSE(mBroker.RegisterProtocol(&rival));
  mBroker.UnregisterProtocol(&mServer);
  EXPECT_FALSE(mClient.Call(&mContext, kPing));
  EXPECT_EQ(mContext.GetOutcome(), Result::kNotImplemented);
}

}  // namespace
}  // namespace Dideze
