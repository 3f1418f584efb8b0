#include "middleware/core/CallContext.h"
#include "middleware/support/net/TransportTest.h"
#include "middleware/transport/udp/Router.h"

namespace Dideze {
namespace {

using testing::ElementsAre;

class ConnectionManagerTest : public TransportTest {
 protected:
  const StationURL mNobody{"rudp:/address=127.0.0.1;port=1;sid=1"};
  TestStation mClient, mServer;
};

TEST_F(ConnectionManagerTest, TriesEachURLWithinItsShareOfTheTime) {
  StationURL server = mServer.URL();
  server.SetConnectionID(5);
  const Time start = Time::GetTime();
  EndPoint* endPoint = Connect(mClient, {mNobody, StationURL("udp:/port=2"), server}, 2700);
  ASSERT_TRUE(endPoint);
  // The first attempt expires after 900 ms, and that is noticed before the third Syn would go.
  EXPECT_GT(Time::GetTime() - start, 900);
  EXPECT_LT(Time::GetTime() - start, 1000);
  EXPECT_EQ(mClient.stream.GetConnectionCount(), 1u);
  EXPECT_EQ(mClient.stream.FindEndPointByCID(5), endPoint);

  endPoint->SetConnectionID(7);
  endPoint->SetPrincipalID(9);
  EXPECT_EQ(mClient.stream.FindEndPointByCID(5), nullptr);
  EXPECT_EQ(mClient.stream.FindEndPointByPID(9), endPoint);
  endPoint->Close();
  EXPECT_EQ(mClient.stream.GetEndPointNumber(), 0u);
  EXPECT_EQ(mClient.manager.GetStreamTable().FindStream("RUDP"), &mClient.stream);
}

TEST_F(ConnectionManagerTest, AURLThatIsNotTriedTakesNoShareOfTheTime) {
  mWire.SetConditions({.latencyMs = 400});
  StationURL server = mServer.URL();
  server.SetParamValue("type", StationURL::kPublic);
  EXPECT_TRUE(Connect(mClient, {mNobody, mNobody, mNobody, server}, 4000));
}

// Machines that run the same software often have an address in common.
TEST_F(ConnectionManagerTest, APeersURLThatIsAlsoThisStationsIsNotTried) {
  Network::GetInstance()->AddLocalURL(StationURL(mClient.Address()));
  EndPoint* endPoint = Connect(mClient, {mClient.URL(), mServer.URL()});
  ASSERT_TRUE(endPoint);
  EXPECT_EQ(endPoint->GetURL().GetInetAddress(), mServer.Address());
}

TEST_F(ConnectionManagerTest, FailsWithoutURLsOrWhenRefused) {
  EXPECT_FALSE(Connect(mClient, qList<StationURL>()));

  mServer.manager.RegisterConnectionFilter([](Buffer*, Buffer*, EndPoint*) { return false; });
  EXPECT_FALSE(Connect(mClient, mServer));
  mServer.manager.RegisterConnectionFilter({});
  mServer.manager.SetAcceptConnections(false);
  EXPECT_FALSE(Connect(mClient, mServer));
  EXPECT_EQ(mServer.stream.GetConnectionCount() + mClient.stream.GetConnectionCount(), 0u);
}

TEST_F(ConnectionManagerTest, AnAbandonedConnectCleansUpAndHardlyDelaysTermination) {
  EndPoint* endPoint = nullptr;
  {
    CallContext call;
    ASSERT_TRUE(mClient.manager.Connect(&call, mNobody, &endPoint, 10'000));
    RunFor(100);
  }
  mClient.manager.Terminate();
  EXPECT_TRUE(mClient.manager.IsTerminating());
  const auto isTerminated = [&] {
    mClient.manager.Terminate();
    return mClient.manager.IsTerminated();
  };
  EXPECT_TRUE(RunUntil(isTerminated, 100));
  EXPECT_EQ(endPoint, nullptr);
  EXPECT_EQ(mClient.stream.GetConnectionCount(), 0u);
}

TEST_F(ConnectionManagerTest, APeerOutOfReachIsConnectedThroughTheRouter) {
  // The stations share one routing table, so the client knows the server by another address.
  TestStation client(StreamType::Replication, true, true), relay;
  client.manager.SetRouterAddress(relay.Address());
  StationURL routed = mServer.URL();
  client.manager.ConstructAndAssociateRoutingURL(2, mServer.URL(), &routed);
  Transport().GetRouter()->AddMapping(1, client.Address());
  Settings().bundling.Enable(0);

  EndPoint* endPoint = Connect(client, {routed});
  ASSERT_TRUE(endPoint);
  EXPECT_EQ(mServer.lastPeer->GetURL().GetInetAddress().ToStr(), "255.0.0.0:1");

  // Bundles of these would fill the MTU, and leave no room for the routing header.
  for (int i = 0; i < 5; ++i) endPoint->_Send(BufferOf(Bytes(486)).Get(), 0);
  Dispatch();
  EXPECT_EQ(mServer.received.size(), 5u);
  mServer.lastPeer->_Send(BufferOf(NoiseBytes(2000)).Get(), EndPoint::kReliable);
  Dispatch();
  EXPECT_THAT(client.received, ElementsAre(NoiseBytes(2000)));
}

}  // namespace
}  // namespace Dideze
