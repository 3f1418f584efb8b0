#include "middleware/support/net/TransportTest.h"
#include "middleware/transport/HighLevelStream.h"
#include "middleware/transport/udp/Router.h"

namespace Dideze {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr uint16_t kPort = 5000;
const InetAddress kHere{InetAddress::kLoopback, kPort};
const InetAddress kElsewhere{"192.168.1.20", 9104};

class Mailbox : public HighLevelStream {
 public:
  Mailbox() : HighLevelStream(StreamType::Replication, 1, nullptr) {}

  void Post(const InetAddress& to, const Bytes& bytes) {
    StationURL url(to);
    url.SetStreamID(1);
    Send(url, BufferOf(bytes).Get(), 0);
  }

  std::vector<Bytes> received;
  std::string lastSender;

 private:
  void ReceiveIncomingMsg(const StationURL& from, Buffer* payload, uint16_t) override {
    received.push_back(BytesOf(*payload));
    lastSender = from.GetURL();
  }
};

class UDPTransportTest : public TransportTest {
 protected:
  UDPTransportTest() {
    EXPECT_TRUE(Transport().StartListen(kPort, nullptr, true, 0));
    Record();
  }

  std::vector<size_t> SentSizes() const {
    std::vector<size_t> sizes;
    for (const Datagram& datagram : mSent) sizes.push_back(datagram.bytes.size());
    return sizes;
  }

  Mailbox mMailbox;
};

TEST_F(UDPTransportTest, ListenersShareAPortUntilTheLastLeaves) {
  const auto urls = [] { return Network::GetInstance()->GetLocalURLs(); };
  ASSERT_THAT(urls(), testing::Not(IsEmpty()));
  EXPECT_THAT(urls(), Each(testing::Property(&StationURL::GetPortNumber, kPort)));

  uint16_t shared = 0, second = 0, third = 0;
  EXPECT_TRUE(Transport().StartListen(0, &shared, false, 0));
  EXPECT_TRUE(Transport().StartListen(0, &second, false, 1));
  EXPECT_TRUE(Transport().StartListen(0, &third, false, 2));
  EXPECT_EQ(std::tuple(shared, second, third), std::tuple(kPort, 9104, 9105));
  EXPECT_EQ(Transport().GetPreferredLocalPort(), kPort);

  EXPECT_TRUE(Transport().StopListen(kPort));
  EXPECT_EQ(Transport().GetNbListeningPorts(), 3u);
  EXPECT_TRUE(Transport().StopListen(kPort));
  EXPECT_FALSE(Transport().StopListen(kPort));
  EXPECT_THAT(urls(), IsEmpty());
}

TEST_F(UDPTransportTest, StreamsSendFromAnotherPublishedPortOnceTheirsIsClosed) {
  ASSERT_TRUE(Transport().StartListen(4000, nullptr, false, 1));
  ASSERT_TRUE(Transport().StartListen(6000, nullptr, true, 0));
  EXPECT_EQ(Transport().GetPreferredLocalPort(), 6000);
  Transport().StopListen(6000);
  mMailbox.Post(kHere, {1});
  Dispatch();
  EXPECT_THAT(mMailbox.received, ElementsAre(Bytes{1}));
}

TEST_F(UDPTransportTest, AMachineThatHasMovedToAnotherNetworkPublishesOnlyItsNewAddress) {
  struct MovingAdapter : TransportAdapter {
    bool GetLocalURLs(qList<StationURL>* urls) override {
      urls->emplace_back(InetAddress(address, 0));
      return true;
    }
    std::string_view address;
  };
  static MovingAdapter sAdapter;
  Network::RegisterTransportAdapter(&sAdapter);
  const auto addresses = [] {
    std::vector<std::string> found;
    for (const StationURL& url : Network::GetInstance()->GetLocalURLs()) {
      found.push_back(url.GetAddress());
    }
    return found;
  };

  for (const char* address : {"192.168.1.5", "10.0.0.7"}) {
    sAdapter.address = address;
    Transport().StartListen(kPort, nullptr, true, 0);
    EXPECT_THAT(addresses(), ElementsAre(address));
  }
  sAdapter.address = "10.0.0.8";
  Transport().StopListen();
  EXPECT_THAT(addresses(), IsEmpty());
}

TEST_F(UDPTransportTest, APortThatIsTakenOrOneTooManyIsRefused) {
  const auto other = mWire.Create();
  ASSERT_TRUE(other->Bind(6000));
  EXPECT_FALSE(Transport().StartListen(6000, nullptr, false, 0));
  for (uint16_t port : {6001, 6002, 6003}) {
    EXPECT_TRUE(Transport().StartListen(port, nullptr, false, 0));
  }
  EXPECT_FALSE(Transport().StartListen(6004, nullptr, false, 0));
  EXPECT_THAT(mLog.Take(), ElementsAre("(Warning) UDPTransport failed to listen to port 6000",
                                       HasSubstr("6004")));
}

TEST_F(UDPTransportTest, StreamPortsAreGivenOutFromTheTop) {
  TransportStreamManager& streams = *Transport().GetStreamManager();
  uint8_t port = 0;
  for (int expected = 15; expected >= 2; --expected) {
    EXPECT_TRUE(streams.RegisterStream(&mMailbox, 0, &port));
    EXPECT_EQ(port, expected);
  }
  EXPECT_FALSE(streams.RegisterStream(&mMailbox, 7));
  EXPECT_FALSE(streams.RegisterStream(&mMailbox, 0));
  EXPECT_THAT(mLog.Take(), ElementsAre(HasSubstr("There are no more streams available.  The")));
}

TEST_F(UDPTransportTest, PacketsForOnePeerShareADatagramWhileTheSocketIsBusy) {
  Settings().bundling.Enable(0);
  mWire.BlockSends(true);
  mMailbox.Post(kHere, {1});
  mMailbox.Post(kHere, {2});
  mMailbox.Post(kElsewhere, {3});
  mMailbox.Post(kHere, {4});
  mMailbox.Post(kHere, Bytes(980));
  RunFor(10);
  EXPECT_THAT(mSent, IsEmpty());

  mWire.BlockSends(false);
  Dispatch();
  EXPECT_THAT(SentSizes(), ElementsAre(14, 28, 14, 993));
  EXPECT_THAT(mMailbox.received, ElementsAre(Bytes{1}, Bytes{2}, Bytes{4}, Bytes(980)));
  EXPECT_EQ(mMailbox.lastSender, "rudp:/address=127.0.0.1;port=5000;sid=1;stream=1");
  EXPECT_EQ(Total(TransportPerfCounterType::BitsSent), (14 + 28 + 14 + 993 + 4 * 28) * 8u);
}

TEST_F(UDPTransportTest, EveryPeerGetsItsDatagramWithoutWaitingForAPass) {
  mMailbox.Post(kHere, {1});
  mMailbox.Post(kElsewhere, {2});
  EXPECT_EQ(mSent.size(), 2u);
}

TEST_F(UDPTransportTest, AFloodTakesManyPassesAndFewLinesOfTheLog) {
  constexpr uint32_t kFlood = 2000;
  for (uint32_t i = 0; i < kFlood; ++i) mWire.Inject({kElsewhere, kHere, Bytes(20, 0xFF)});
  const auto arrived = [] { return Total(TransportPerfCounterType::PacketsReceived); };
  Dispatch();
  EXPECT_LT(arrived(), kFlood / 2);
  RunFor(100);
  EXPECT_EQ(arrived(), kFlood);
  mLog.Allow("Corrupted Payload size");
  EXPECT_LE(mLog.Take().size(), 10u);
}

TEST_F(UDPTransportTest, ABundlingDelayHoldsPacketsUntilItPassesOrIsFlushed) {
  Settings().bundling.Enable(100);
  StepClock(10);
  mMailbox.Post(kHere, {1});
  mMailbox.Post(kHere, {2});
  RunFor(90);
  EXPECT_THAT(mSent, IsEmpty());
  RunFor(10);
  mMailbox.Post(kHere, {3});
  EXPECT_THAT(SentSizes(), ElementsAre(28));
  Settings().bundling.Flush();
  Dispatch();
  EXPECT_THAT(SentSizes(), ElementsAre(28, 14));
}

TEST_F(UDPTransportTest, AnOversizedPacketIsDroppedAndTheQueueGoesOn) {
  for (const bool emulated : {false, true}) {
    if (emulated) Transport().GetOutputEmulationDevice()->Enable();
    mMailbox.Post(kHere, Bytes(990));
    mMailbox.Post(kHere, Bytes(989));
    Dispatch();
    EXPECT_THAT(std::exchange(mMailbox.received, {}), ElementsAre(Bytes(989)));
    EXPECT_THAT(mLog.Take(), ElementsAre(HasSubstr("exceeds the MTU")));
  }
}

TEST_F(UDPTransportTest, RawBytesLeaveAsTheyAreAndComeBackRejectedUnlessRecognized) {
  const StationURL to("udp:/address=127.0.0.1;port=5000");
  const Ref<Buffer> data = BufferOf(Bytes(20, 0xFF));
  EXPECT_EQ(Transport().Send(StationURL(kHere), data.Get()), Result::kInvalidURL);
  EXPECT_EQ(Transport().Send(to, nullptr), Result::kInvalidArgument);
  EXPECT_TRUE(Transport().Send(to, data.Get()));
  Dispatch();
  EXPECT_EQ(mSent.at(0).bytes, Bytes(20, 0xFF));
  mLog.Allow("Corrupted Payload size");
  EXPECT_THAT(mLog.Take(), ElementsAre("(Warning) Received Invalid Packet of size 20 from "
                                       "127.0.0.1:5000,  Rejecting !"));

  struct TakeAll : PacketRecognizer {
    bool Recognize(Buffer*, const StationURL&) override { return true; }
  } recognizer;
  Transport().RegisterPacketRecognizer(&recognizer);
  EXPECT_TRUE(Transport().Receive(kPort, data.Get(), kHere));
  Transport().UnregisterPacketRecognizer(&recognizer);
}

TEST_F(UDPTransportTest, ANATDeviceRewritesOrTakesPackets) {
  struct Device : VirtualNATDevice {
    bool TranslateOutgoing(StationURL* to) override {
      const bool take = to->GetPortNumber() == kPort;
      to->SetInetAddress(kHere);
      return take;
    }
  } device;
  Transport().AttachVNATDevice(&device);
  mMailbox.Post(kHere, {1});
  mMailbox.Post(kElsewhere, {2});
  Transport().DetachVNATDevice();
  Dispatch();
  EXPECT_THAT(mMailbox.received, ElementsAre(Bytes{2}));
}

TEST_F(UDPTransportTest, EmulationDelaysAndDropsInBothDirections) {
  EmulationDevice& out = *Transport().GetOutputEmulationDevice();
  EmulationDevice& in = *Transport().GetInputEmulationDevice();
  out.Enable();
  out.SetBandwidth(8000);
  in.Enable();
  in.SetLatency(50);
  in.SetBandwidth(0);
  const Time start = Time::GetTime();
  mMailbox.Post(kHere, Bytes(89));
  mMailbox.Post(kHere, Bytes(89));
  for (const auto& [count, arrival] : {std::pair{1u, 50}, {2u, 150}}) {
    ASSERT_TRUE(RunUntil([&] { return mMailbox.received.size() == count; }));
    EXPECT_EQ(Time::GetTime() - start, arrival);
  }

  out.SetPacketDropProbability(1);
  mMailbox.Post(kHere, {});
  RunFor(1000);
  EXPECT_EQ(mSent.size(), 2u);
}

TEST_F(UDPTransportTest, WhatIsDueTogetherLeavesTheEmulationTogether) {
  constexpr size_t kCount = 20;
  EmulationDevice& out = *Transport().GetOutputEmulationDevice();
  out.Enable();
  out.SetLatency(50);
  for (size_t i = 0; i < kCount; ++i) mMailbox.Post(kElsewhere, {1});
  RunFor(50);
  EXPECT_EQ(mSent.size(), kCount);
}

class RouterTest : public UDPTransportTest {
 protected:
  RouterTest() { mRouter.EnableRouting(true); }

  void Arrive(PacketType type, const InetAddress& from, Bytes header, const Bytes& inner) {
    header.insert(header.end(), inner.begin(), inner.end());
    PacketOut packet(nullptr, type, 0, BufferOf(header));
    packet.Header().source = packet.Header().destination = {StreamType::Routing, 1};
    mWire.Inject({from, kHere, PackedBytes(packet)});
    Dispatch();
  }

  Bytes LastRoutingHeader() const {
    Bytes payload = BytesOf(*UnpackedPacket(mSent.back().bytes)->GetPayload());
    payload.resize(6);
    return payload;
  }

  Router& mRouter = *Transport().GetRouter();
};

TEST_F(RouterTest, ARoutedDatagramNamesItsDestination) {
  const InetAddress relay{"10.0.0.9", 7000};
  EXPECT_FALSE(mRouter.GetRoutingTable().Add(kElsewhere, kElsewhere, true));
  EXPECT_FALSE(mRouter.GetRoutingTable().Add(kElsewhere, {}, true));
  EXPECT_TRUE(mRouter.GetRoutingTable().Add(kElsewhere, relay, false));
  EXPECT_FALSE(mRouter.GetRoutingTable().Add(kElsewhere, kHere, false));
  mMailbox.Post(kElsewhere, {1});
  EXPECT_EQ(mSent.at(0).to, relay);
  EXPECT_EQ(LastRoutingHeader(), (Bytes{0x14, 0x01, 0xA8, 0xC0, 0x90, 0x23}));

  mRouter.EnableRouting(false);
  EXPECT_FALSE(mRouter.ShouldRoute(kElsewhere));
}

TEST_F(RouterTest, RoutingIDsAreForwardedOnlyWhenBothEndsAreKnown) {
  const InetAddress sender{"10.0.0.1", 1};
  const Bytes toSeven{0, 0, 0, 0xFF, 7, 0};
  mRouter.ConstructAndAssociateRoutingAddress(7, kElsewhere);
  Arrive(PacketType::Route, sender, toSeven, Bytes(12));
  mRouter.ConstructAndAssociateRoutingAddress(3, sender);
  Arrive(PacketType::Route, sender, {0, 0, 0, 0xFF, 8, 0}, Bytes(12));
  EXPECT_THAT(mSent, IsEmpty());
  EXPECT_THAT(mLog.Take(), ElementsAre(HasSubstr("Rejecting"), HasSubstr("Rejecting")));

  Arrive(PacketType::Route, sender, toSeven, Bytes(12));
  EXPECT_EQ(mSent.at(0).to, kElsewhere);
  EXPECT_EQ(LastRoutingHeader(), (Bytes{0, 0, 0, 0xFF, 3, 0}));
}

TEST_F(RouterTest, ARefusedDatagramNeitherAddsNorRemovesARoute) {
  const InetAddress relay{"10.0.0.9", 7000};
  const Bytes fromElsewhere{0x14, 0x01, 0xA8, 0xC0, 0x90, 0x23};
  mLog.Allow("");
  Arrive(PacketType::Data, relay, fromElsewhere, Bytes(12, 0xFF));
  EXPECT_FALSE(mRouter.ShouldRoute(kElsewhere));
  mRouter.GetRoutingTable().Add(kElsewhere, relay, false);
  Arrive(PacketType::Data, relay, fromElsewhere, Bytes(12, 0xFF));
  EXPECT_TRUE(mRouter.ShouldRoute(kElsewhere));
}

}  // namespace
}  // namespace Dideze
