#include "middleware/backend/services/ServiceTest.h"

namespace Dideze {
namespace {

constexpr uint32_t kPushedCallID = 900;

}  // namespace

Bytes Held(std::string_view type, const Bytes& fields) {
  return Text(type) + Counted(U32(0) + fields);
}

ServiceTest::ServiceTest() {
  mLogin.SetSecureConnection(mConnection);
  mLogin.SetConnectionID(kConnectionID);
}

void ServiceTest::AllowDamage() {
  mLog.Allow("limit is exceeded");
  mLog.Allow("Error processing message");
}

std::vector<Bytes> ServiceTest::TakeSent() {
  RunFor(100);
  return std::exchange(mBackEnd.received, {});
}

void ServiceTest::Receive(const Bytes& payload, EndPoint* from) {
  Broker().Receive(from, BufferOf(Counted(payload)).Get());
  Dispatch();
}

void ServiceTest::ExpectRequest(uint8_t protocol, uint32_t method, const Bytes& arguments) {
  ASSERT_TRUE(RunUntil([&] { return !mBackEnd.received.empty(); }));
  const std::vector<Bytes> sent = TakeSent();
  ASSERT_GE(sent[0].size(), 9u);
  mProtocol = protocol;
  mMethod = method;
  mCallID.assign(sent[0].begin() + 5, sent[0].begin() + 9);
  const Bytes expected = Bytes{uint8_t(protocol | 0x80)} + mCallID + U32(method) + arguments;
  EXPECT_THAT(sent, testing::ElementsAre(Counted(expected)));
}

void ServiceTest::Answer(const Bytes& results) {
  Receive(Bytes{mProtocol, 1} + mCallID + U32(0x8000 + mMethod) + results, mConnection);
  RunFor(kTickMs);
}

void ServiceTest::Refuse(uint32_t code) {
  Receive(Bytes{mProtocol, 0} + U32(code) + mCallID, mConnection);
  RunFor(kTickMs);
}

void ServiceTest::ExpectCalls(const std::vector<RequestCase>& cases) {
  for (const RequestCase& call : cases) {
    SCOPED_TRACE(call.method);
    ASSERT_TRUE(call.send());
    ExpectRequest(call.protocol, call.method, call.arguments);
    Answer(call.results);
    ASSERT_EQ(mContext.GetState(), CallContext::CallSuccess);
  }
}

void ServiceTest::Push(uint8_t protocol, uint32_t method, const Bytes& arguments, EndPoint* from) {
  Receive(Bytes{uint8_t(protocol | 0x80)} + U32(kPushedCallID) + U32(method) + arguments,
          from ? from : mConnection);
}

void ServiceTest::ExpectAcknowledged(uint8_t protocol, uint32_t method) {
  const Bytes expected = Bytes{protocol, 1} + U32(kPushedCallID) + U32(0x8000 + method);
  EXPECT_THAT(TakeSent(), testing::ElementsAre(Counted(expected)));
}

}  // namespace Dideze
