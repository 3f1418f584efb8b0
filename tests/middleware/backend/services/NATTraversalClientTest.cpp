#include "middleware/backend/services/NATTraversalClient.h"
#include "middleware/backend/services/ServiceTest.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {
namespace {

constexpr const char* kPeer = "rudp:/address=127.0.0.1;port=1000;BECID=7";

class NATTraversalClientTest : public ServiceTest {
 protected:
  NATTraversalClientTest() {
    Bind(*mClient);
    mStations.emplace_back(StationContactInfo({StationURL(kPeer)}));
  }

  bool Probe(uint32_t timeoutMs) {
    return ConnectivityManager::GetInstance()->ProbeStations(&mContext, &mStations, timeoutMs);
  }

  NATTraversalEngine& mEngine = *Network::GetInstance()->GetNATTraversalEngine();
  std::optional<NATTraversalClient> mClient{std::in_place};
  StationProbeList mStations;
};

TEST_F(NATTraversalClientTest, TheNetworkIsServedFromBindingToDestruction) {
  EXPECT_TRUE(mClient->IsConnected());
  EXPECT_EQ(mEngine.GetLocalCID(), kConnectionID);
  mClient->Unbind();
  EXPECT_FALSE(mClient->IsConnected());
  EXPECT_EQ(mEngine.GetLocalCID(), 0u);
  { const NATTraversalClient neverBound; }
  EXPECT_TRUE(ConnectivityManager::GetInstance()->HasConnectivityTester());
  mClient.reset();
  EXPECT_FALSE(ConnectivityManager::GetInstance()->HasConnectivityTester());
  EXPECT_FALSE(mEngine.UnregisterRelay() || mEngine.UnregisterEcho());
}

TEST_F(NATTraversalClientTest, OnlyTheBackEndMayOrderAProbe) {
  Push(3, 1, U32(1) + Text(kPeer));
  ExpectAcknowledged(3, 1);
  Push(3, 3, U32(0) + Text(kPeer));
  ExpectAcknowledged(3, 3);
  Push(3, 2, Text(kPeer), Connect(mLocal, mStranger));
  EXPECT_TRUE(mEngine.AddURLToProbe(StationURL(kPeer), false));

  const char* other = "rudp:/address=127.0.0.1;port=2000;BECID=8";
  Push(3, 2, Text(other));
  ExpectAcknowledged(3, 2);
  EXPECT_FALSE(mEngine.AddURLToProbe(StationURL(other), false));
}

TEST_F(NATTraversalClientTest, ASilentStationIsRelayedToAndTimesOut) {
  ASSERT_TRUE(Probe(5000));
  EXPECT_FALSE(Probe(5000));
  const Time start = Time::GetTime();
  ExpectRequest(3, 1, U32(1) + Text(kPeer));
  Answer({});
  ASSERT_TRUE(RunUntil([&] { return mContext.CallIsComplete(); }));
  EXPECT_EQ(mContext.GetOutcome(), Result::kTimeout);
  EXPECT_GT(Time::GetTime() - start, 5000);
  EXPECT_LE(Time::GetTime() - start, 5060);
}

TEST_F(NATTraversalClientTest, TheWaitEndsWhenEveryoneHasAnswered) {
  ASSERT_TRUE(Probe(5000));
  const Time sent = Time::GetTime();
  RunFor(100);
  ByteStream reply;
  reply << uint8_t{1} << uint32_t{7} << sent;
  mEngine.ReceiveMessage(StationURL(kPeer), reply.GetBuffer());
  RunFor(60);
  EXPECT_EQ(mContext.GetState(), CallContext::CallSuccess);
}

TEST_F(NATTraversalClientTest, AnAbandonedWaitLeavesItsListAlone) {
  auto stations = std::make_unique<StationProbeList>(mStations);
  ASSERT_TRUE(ConnectivityManager::GetInstance()->ProbeStations(&mContext, stations.get(), 100));
  RunFor(60);
  mContext.Abandon();
  stations.reset();
  RunFor(200);
  EXPECT_EQ(mContext.GetState(), CallContext::CallCancelled);
}

TEST_F(NATTraversalClientTest, TheExtendedRequestNamesTheStationToProbe) {
  BackEndNATRelay relay(*static_cast<NATTraversalProtocolClient*>(Broker().GetProtocol(3)));
  relay.RelayProbeRequest({}, StationURL(kPeer));
  ExpectRequest(3, 3, U32(0) + Text(kPeer));
}

TEST_F(NATTraversalClientTest, AnEchoIsAUserPacketToTheServersAddress) {
  BackEndNATEcho echo;
  echo.SetStreamURL(StationURL(kPeer));
  ByteStream packed;
  StationURL destination;
  ASSERT_TRUE(echo.PrepareMessage(BufferOf({1, 2, 3}).Get(), &packed, &destination));
  EXPECT_EQ(destination.GetURL(), "udp:/address=127.0.0.1;port=1000");
  const Ref<PacketIn> packet = UnpackedPacket(BytesOf(*packed.GetBuffer()));
  ASSERT_TRUE(packet);
  EXPECT_EQ(packet->GetSourceVirtualPort().GetByte(), 0x71);
  EXPECT_EQ(packet->GetDestinationVirtualPort().GetByte(), 0x71);
  EXPECT_EQ(packet->GetType(), PacketType::User);
  EXPECT_EQ(BytesOf(*packet->GetPayload()), (Bytes{1, 2, 3}));
}

}  // namespace
}  // namespace Dideze
