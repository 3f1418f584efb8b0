#include <thread>

#include "middleware/core/CallContext.h"
#include "middleware/core/Scheduler.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

enum class Pump { Caller, HostThread, OwnThreads };

/// Real sockets, on the real clock.
class LoopbackTest : public testing::TestWithParam<Pump> {
 protected:
  static constexpr uint32_t kPatienceMs = 60'000;

  LoopbackTest() {
    // Tests that run side by side skip each other's ports.
    mLog.Allow("trying to bind UDP port");
    mLog.Allow("A long delay");
    Core::s_bUsesThreads = GetParam() == Pump::OwnThreads;
    if (GetParam() != Pump::HostThread) return;
    mNetworkThread = std::jthread([](std::stop_token stop) {
      for (; !stop.stop_requested(); std::this_thread::yield()) Scheduler::SingleThreadDispatch(4);
    });
  }

  LogCapture mLog;
  std::jthread mNetworkThread;
};

TEST_P(LoopbackTest, TwoEndPointsConnectExchangeFragmentedMessagesAndDisconnect) {
  TestStation client(StreamType::BackEnd), server(StreamType::BackEnd);
  CallContext call;
  EndPoint* endPoint = nullptr;
  ASSERT_TRUE(client.manager.Connect(&call, server.URL(), &endPoint, kPatienceMs));
  ASSERT_TRUE(Scheduler::WaitUntil(kPatienceMs, [&] { return call.CallIsComplete(); }));
  ASSERT_TRUE(call.GetOutcome());

  const std::vector<Bytes> messages{NoiseBytes(20'000), {1}, Bytes(5000, 'x')};
  EndPoint* back = nullptr;
  ASSERT_TRUE(Scheduler::WaitUntil(kPatienceMs, [&] { return (back = server.lastPeer); }));
  for (const Bytes& message : messages) {
    EXPECT_TRUE(endPoint->_Send(BufferOf(message).Get(), EndPoint::kReliable));
    EXPECT_TRUE(back->_Send(BufferOf(message).Get(), EndPoint::kReliable));
  }
  EXPECT_TRUE(Scheduler::WaitUntil(
      kPatienceMs, [&] { return client.received == messages && server.received == messages; }));

  ASSERT_TRUE(client.manager.Disconnect(&call, endPoint));
  EXPECT_TRUE(Scheduler::WaitUntil(
      kPatienceMs, [&] { return call.CallIsComplete() && server.disconnections == 1; }));
  EXPECT_TRUE(call.GetOutcome());
  EXPECT_EQ(client.stream.GetConnectionCount() + server.stream.GetConnectionCount(), 0u);
}

INSTANTIATE_TEST_SUITE_P(Pumped, LoopbackTest,
                         testing::Values(Pump::Caller, Pump::HostThread, Pump::OwnThreads));

}  // namespace
}  // namespace Dideze
