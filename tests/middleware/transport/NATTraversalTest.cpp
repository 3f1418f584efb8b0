#include "middleware/base/ByteStream.h"
#include "middleware/core/CallContext.h"
#include "middleware/support/net/TransportTest.h"
#include "middleware/transport/nat/NATTraversalEngine.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint16_t kPort = 5000;
constexpr uint8_t kProbe = 0, kReply = 1;

StationURL Peer(uint32_t id) {
  StationURL url("rudp:/address=127.0.0.1;port=1000");
  url.SetBackEndConnectionID(id);
  return url;
}

Bytes ProbeMessage(uint8_t type, uint32_t id, Time time) {
  ByteStream message;
  message << type << id << time.Millis();
  return BytesOf(*message.GetBuffer());
}

struct Relay : NATRelayInterface {
  void RelayProbeRequest(const qList<StationURL>& urls) override { requests.push_back(urls); }
  std::vector<qList<StationURL>> requests;
};

class NATTraversalTest : public TransportTest {
 protected:
  NATTraversalTest() {
    Transport().StartListen(kPort, nullptr, true, 0);
    EXPECT_FALSE(mEngine.PrepareNATTraversal(Peer(7)));
    EXPECT_TRUE(mEngine.RegisterRelay(&mRelay));
    mEngine.SetLocalCID(3);
    Record();
    RunFor(1000);
  }
  ~NATTraversalTest() override { mEngine.UnregisterRelay(); }

  void Arrive(uint16_t fromPort, const Bytes& message) {
    PacketOut packet(nullptr, PacketType::User, 0, BufferOf(message));
    packet.Header().source = packet.Header().destination = VirtualPort(0x51);
    mWire.Inject({{InetAddress::kLoopback, fromPort}, {0u, kPort}, PackedBytes(packet)});
    Dispatch();
  }

  Bytes LastMessage() const { return BytesOf(*UnpackedPacket(mSent.back().bytes)->GetPayload()); }

  NATTraversalEngine& mEngine = *Network::GetInstance()->GetNATTraversalEngine();
  Relay mRelay;
};

TEST_F(NATTraversalTest, AsksTheRelayThenProbesTenTimesAndForgets) {
  EXPECT_FALSE(mEngine.PrepareNATTraversal(Peer(0)));
  EXPECT_TRUE(mEngine.PrepareNATTraversal(Peer(7)));
  ASSERT_TRUE(RunUntil([&] { return !mRelay.requests.empty(); }));
  EXPECT_THAT(mSent, IsEmpty());
  ASSERT_TRUE(RunUntil([&] { return !mSent.empty(); }));
  EXPECT_EQ(LastMessage(), ProbeMessage(kProbe, 3, Time::GetTime()));

  EXPECT_FALSE(mEngine.AddURLToProbe(Peer(7), true));
  RunFor(50'000);
  EXPECT_EQ(mSent.size(), 10u);
  EXPECT_THAT(mRelay.requests, ElementsAre(ElementsAre(Peer(7))));
}

TEST_F(NATTraversalTest, ASecondAttemptOpensTheWayAgainOnceItMayHaveClosed) {
  const auto attempt = [&] {
    mRelay.requests.clear();
    mSent.clear();
    mEngine.PrepareNATTraversal(Peer(7));
    RunFor(10'000);
    return std::pair(mRelay.requests.size(), !mSent.empty());
  };
  EXPECT_EQ(attempt(), std::pair(size_t{1}, true));
  EXPECT_EQ(attempt(), std::pair(size_t{1}, true)) << "Nobody has answered";
  Arrive(2000, ProbeMessage(kReply, 7, Time::GetTime()));
  EXPECT_EQ(attempt(), std::pair(size_t{0}, false)) << "The way is open";
  RunFor(20'000);
  EXPECT_EQ(attempt(), std::pair(size_t{1}, true)) << "A router may have closed it";
}

TEST_F(NATTraversalTest, AnswersOnlyWholeProbesFromAKnownID) {
  mLog.Allow("ByteStream limit");
  for (const Bytes& bad : {Bytes{0}, Bytes{0, 7, 0, 0, 0, 1}, ProbeMessage(kProbe, 0, Time(9)),
                           ProbeMessage(2, 7, Time(9))}) {
    Arrive(2000, bad);
  }
  EXPECT_THAT(mSent, IsEmpty());
  Arrive(2000, ProbeMessage(kProbe, 7, Time(9)));
  EXPECT_EQ(mSent.at(0).to.GetPortNumber(), 2000);
  EXPECT_EQ(LastMessage(), ProbeMessage(kReply, 3, Time(9)));
}

TEST_F(NATTraversalTest, RepliesGiveEachStationItsPingAndPort) {
  StationProbeList stations;
  for (uint32_t id = 1; id <= 4; ++id) stations.emplace_back(StationContactInfo({Peer(id)}));
  CallContext call;
  EXPECT_FALSE(ConnectivityManager::GetInstance()->ProbeStations(&call, &stations, 5000));
  ConnectivityManager::GetInstance()->InitiateProbes(stations);
  const auto answer = [&](uint32_t id, int ping) {
    Arrive(2000 + id, ProbeMessage(kReply, id, Time::GetTime() + -ping));
    stations.Update();
  };

  answer(1, 20);
  answer(2, 10);
  EXPECT_EQ(stations.GetPingStats(), (PingStats{10, kUnreached, kUnreached, kUnreached}));
  EXPECT_FALSE(stations.EveryoneReached());
  answer(3, 30);
  answer(4, 60);
  EXPECT_EQ(stations.GetPingStats(), (PingStats{10, 60, 30, 25}));
  EXPECT_TRUE(stations.EveryoneReached());
  EXPECT_EQ(stations.front().GetBestURL().GetPortNumber(), 2001);
}

TEST_F(NATTraversalTest, AConnectMovesToThePortFromWhichThePeerProbes) {
  TestStation client, server;
  StationURL advertised = Peer(7);
  advertised.SetStreamID(server.stream.GetStreamID());
  advertised.SetParamValue("type", 3);
  CallContext call;
  EndPoint* endPoint = nullptr;
  client.manager.Connect(&call, advertised, &endPoint, 2000);
  ASSERT_TRUE(RunUntil([&] { return !mRelay.requests.empty(); }));
  Arrive(server.Address().GetPortNumber(), ProbeMessage(kReply, 7, Time::GetTime()));

  ASSERT_TRUE(RunUntil([&] { return call.CallIsComplete(); }));
  ASSERT_TRUE(endPoint);
  EXPECT_EQ(endPoint->GetURL().GetInetAddress(), server.Address());
}

TEST(StationContactInfo, PrivateURLsAreTriedOnlyBehindTheSameTranslator) {
  const StationURL inside("rudp:/address=192.168.1.9");
  const StationURL shared("rudp:/address=203.0.113.7;type=2");
  const StationURL foreign("rudp:/address=198.51.100.4;type=3");
  const auto sorted = [&](qList<StationURL> target) {
    TransportAdapter().SortAndFilterTargetURLs({StationURL("rudp:/address=192.168.1.5"), shared},
                                               &target);
    return target;
  };
  EXPECT_THAT(sorted({shared, inside}), ElementsAre(inside, shared));
  EXPECT_THAT(sorted({inside, foreign}), ElementsAre(foreign));
  EXPECT_THAT(sorted({inside}), ElementsAre(inside));
  EXPECT_THAT(sorted({Peer(9), Peer(7), inside}), ElementsAre(Peer(9), inside));
}

}  // namespace
}  // namespace Dideze
