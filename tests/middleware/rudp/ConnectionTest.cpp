#include "middleware/core/CallContext.h"
#include "middleware/core/Scheduler.h"
#include "middleware/rudp/RUDPEndPoint.h"
#include "middleware/support/net/TransportTest.h"
#include "middleware/transport/Message.h"

namespace Dideze {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum TransportPerfCounterType;
using Header = PacketHeader;

class ConnectionTest : public TransportTest {
 protected:
  /// Connects, and remembers what a header of each side looks like.
  void Open() {
    Record();
    mEndPoint = Connect(mClient, mServer);
    ASSERT_TRUE(mEndPoint);
    mClientHeader = HeaderOf(mSent.at(2));
    mServerHeader = HeaderOf(mSent.at(3));
    mSent.clear();
  }

  static Header HeaderOf(const Datagram& datagram) {
    return UnpackedPacket(datagram.bytes)->Header();
  }
  static bool Is(const Datagram& datagram, PacketType type, bool ack) {
    const Header header = HeaderOf(datagram);
    return header.type == type && header.Has(Header::kAck) == ack;
  }
  int CountSent(PacketType type, bool ack) const {
    return std::ranges::count_if(mSent, [&](auto& sent) { return Is(sent, type, ack); });
  }

  qResult Send(const Bytes& bytes, uint32_t options = EndPoint::kReliable) {
    return mEndPoint->_Send(BufferOf(bytes).Get(), options);
  }

  /// A header that the server takes for the client's.
  Header FromClient(PacketType type, uint8_t flags, uint16_t id, uint8_t part = 0) const {
    Header header = mClientHeader;
    header.type = type;
    header.flags = flags;
    header.sequenceID = SequenceId(id);
    header.partNumber = part;
    return header;
  }

  void Forge(const TestStation& from, const TestStation& to, const Header& header,
             const Bytes& payload = {}) {
    PacketOut packet(nullptr, header.type, 0, BufferOf(payload));
    packet.Header() = header;
    mWire.Inject({from.Address(), to.Address(), PackedBytes(packet)});
    Dispatch();
  }

  TestStation mClient, mServer;
  EndPoint* mEndPoint = nullptr;
  Header mClientHeader, mServerHeader;
};

TEST_F(ConnectionTest, TheHandshakeTradesSignaturesInFourPackets) {
  Record();
  ASSERT_TRUE(Connect(mClient, mServer));
  ASSERT_EQ(mSent.size(), 4u);
  EXPECT_EQ(Bytes(mSent[0].bytes.begin(), mSent[0].bytes.end() - 1),
            (Bytes{0x1F, 0x1E, 0x20, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
  const Header synAck = HeaderOf(mSent[1]), connect = HeaderOf(mSent[2]), ack = HeaderOf(mSent[3]);
  EXPECT_EQ(std::tuple(mSent[1].bytes[2], mSent[2].bytes[2], mSent[3].bytes[2]),
            std::tuple(0x08, 0x31, 0x09));
  EXPECT_EQ(connect.signature, synAck.connectionSignature);
  EXPECT_EQ(ack.signature, connect.connectionSignature);
  EXPECT_NE(connect.signature, ack.signature);
  EXPECT_NE(connect.sessionID, 0);
  EXPECT_EQ(ack.sequenceID, SequenceId(1));
  EXPECT_TRUE(mServer.lastPeer->PeerIsConnected() && mServer.lastPeer->IsNotConnected());
}

TEST_F(ConnectionTest, TheFiltersReplySurvivesALostAcknowledgement) {
  int asked = 0;
  mServer.manager.RegisterConnectionFilter([&](Buffer* request, Buffer* reply, EndPoint*) {
    ++asked;
    EXPECT_EQ(BytesOf(*request), (Bytes{1, 2}));
    reply->AppendData(Bytes{7, 8, 9});
    return true;
  });
  Record([&](const Datagram&) { return mSent.size() != 4; });
  const auto reply = MakeRef<Buffer>();
  mEndPoint = mClient.manager.OpenEndPoint(mServer.URL());
  EXPECT_TRUE(mEndPoint->_Connect(BufferOf({1, 2}).Get(), reply.Get(), {}, 5000));
  EXPECT_EQ(CountSent(PacketType::Connect, true), 2);
  EXPECT_EQ(BytesOf(*reply), (Bytes{7, 8, 9}));
  EXPECT_EQ(asked, 1);
  EXPECT_EQ(mEndPoint->_Connect(nullptr, nullptr, {}, 5000), Result::kConnectionFailure);
}

TEST_F(ConnectionTest, APeerThatRefusedAConnectHearsAllThatFollowsTheNext) {
  bool accepts = false;
  mServer.manager.RegisterConnectionFilter([&](Buffer*, Buffer*, EndPoint*) { return accepts; });
  mEndPoint = mClient.manager.OpenEndPoint(mServer.URL());
  const auto connects = [&] {
    std::optional<qResult> outcome;
    mEndPoint->_Connect(
        nullptr, nullptr, [&](EndPoint*, qResult result) { outcome = result; }, 500);
    EXPECT_TRUE(RunUntil([&] { return outcome.has_value(); }, 10'000));
    return outcome == Result::kSuccess;
  };
  EXPECT_FALSE(connects());
  accepts = true;
  EXPECT_TRUE(connects());
  Send({1});
  Dispatch();
  EXPECT_THAT(mServer.received, ElementsAre(Bytes{1}));
}

TEST_F(ConnectionTest, AnUnansweredSynIsSentTwentyTimesAtGrowingIntervals) {
  std::vector<Time> times;
  Record([&](const Datagram&) { return times.push_back(Time::GetTime()), false; });
  mEndPoint = mClient.manager.OpenEndPoint(mServer.URL());
  EXPECT_EQ(Send({1}), Result::kConnectionFailure);
  std::optional<qResult> outcome;
  mEndPoint->_Connect(
      nullptr, nullptr, [&](EndPoint*, qResult result) { outcome = result; }, kInfiniteTimeout);
  ASSERT_TRUE(RunUntil([&] { return outcome.has_value(); }, 100'000));
  EXPECT_EQ(outcome, Result::kIOError);
  ASSERT_EQ(times.size(), 20u);
  for (int n = 1; n < 20; ++n) EXPECT_NEAR(times[n] - times[n - 1], 312.5 * n + 15, 16) << n;

  EXPECT_EQ(mEndPoint->_Connect(nullptr, nullptr, {}, 200), Result::kTransportTimeout);
  EXPECT_TRUE(mEndPoint->IsNotConnected());
}

TEST_F(ConnectionTest, OnlyReliableMessagesAreFragmented) {
  Open();
  EXPECT_EQ(Send(Bytes(964), 0), Result::kInvalidArgument);
  for (const size_t size : {0, 963, 964, 2000}) EXPECT_TRUE(Send(NoiseBytes(size)));
  Send({1}, EndPoint::kMarked);
  Dispatch();

  std::vector<std::tuple<int, int, int>> packets;
  for (const Datagram& sent : mSent) {
    if (!Is(sent, PacketType::Data, false)) continue;
    packets.emplace_back(sent.bytes[2], HeaderOf(sent).partNumber, sent.bytes.size() - 12);
  }
  const decltype(packets) expected{{0x32, 0, 0},   {0x32, 0, 963}, {0x32, 1, 963}, {0x32, 0, 1},
                                   {0x32, 1, 963}, {0x32, 2, 963}, {0x32, 0, 74},  {0x82, 0, 1}};
  EXPECT_EQ(packets, expected);

  const Bytes pastPart255 = NoiseBytes(300 * 963);
  Send(pastPart255);
  RunFor(100);
  ASSERT_EQ(mServer.received.size(), 6u);
  EXPECT_EQ(mServer.received[3], NoiseBytes(2000));
  EXPECT_TRUE(mServer.received[5] == pastPart255);
}

TEST_F(ConnectionTest, ReliableMessagesCrossABadLinkOnceEachInOrderPastTheWrap) {
  mWire.SetConditions({.loss = 0.1, .duplication = 0.1, .reordering = 0.1, .latencyMs = 5});
  mEndPoint = Connect(mClient, mServer);
  ASSERT_TRUE(mEndPoint);
  const auto message = [](uint32_t n) { return NoiseBytes(n % 100 == 0 ? 2500 : 8, n + 1); };

  constexpr uint32_t kCount = 70'000, kMostInFlight = 200;
  uint32_t sent = 0;
  const auto feed = [&] {
    while (sent < kCount && sent < mServer.received.size() + kMostInFlight) Send(message(sent++));
    return mServer.received.size() >= kCount || !mClient.faults.empty();
  };
  ASSERT_TRUE(RunUntil(feed, 10'000'000));
  RunFor(2000);

  ASSERT_EQ(mServer.received.size(), kCount);
  for (uint32_t n = 0; n < kCount; ++n) ASSERT_EQ(mServer.received[n], message(n)) << n;
  EXPECT_GT(Total(ReliablePacketsRexmit), kCount / 10);
}

TEST_F(ConnectionTest, WhatALostPacketHeldUpLeavesAllAtOnce) {
  constexpr size_t kCount = 16;
  mWire.SetConditions({.latencyMs = 50});
  Open();
  Record([&](const Datagram&) { return mSent.size() != 1; });
  for (uint8_t n = 0; n < kCount; ++n) Send({n});
  // The retransmission takes some 400 ms, and each half of the messages a round trip.
  EXPECT_TRUE(RunUntil([&] { return mServer.received.size() == kCount; }, 700));
}

TEST_F(ConnectionTest, LateUnreliableMessagesAreDeliveredAndNotCountedLost) {
  Open();
  for (const uint8_t id : {0, 1, 4})
    Forge(mClient, mServer, FromClient(PacketType::Data, 0, id), {id});
  EXPECT_EQ(Total(PacketsLost), 2u);
  Forge(mClient, mServer, FromClient(PacketType::Data, 0, 3), {3});
  EXPECT_EQ(Total(PacketsLost), 1u);
  EXPECT_THAT(mServer.received, ElementsAre(Bytes{0}, Bytes{1}, Bytes{4}, Bytes{3}));
}

TEST_F(ConnectionTest, PingsKeepAnIdleConnectionAndSilenceEndsItOnTime) {
  mWire.SetConditions({.latencyMs = 20});
  Open();
  RunFor(20'000);
  EXPECT_NEAR(CountSent(PacketType::Ping, false), 2 * 19, 1);
  EXPECT_EQ(mEndPoint->GetRTT(), 40u);

  Send({1});
  RunFor(40);
  Record([](const Datagram&) { return false; });
  RunFor(4975);
  EXPECT_TRUE(mClient.faults.empty() && mServer.faults.empty());
  RunFor(25 + 1000 + 30);
  EXPECT_THAT(mClient.faults, ElementsAre(EndPoint::kPeerLost));
  EXPECT_THAT(mServer.faults, ElementsAre(EndPoint::kPeerLost));
  EXPECT_TRUE(mEndPoint->IsFaulty());
  EXPECT_EQ(mServer.stream.GetConnectionCount(), 0u);
}

TEST_F(ConnectionTest, AfterAStandstillWhatHasArrivedIsReadBeforeAnyoneIsJudgedSilent) {
  Open();
  mLog.Allow("A long delay");
  StepClock(6000);
  Forge(mClient, mServer, FromClient(PacketType::Ping, Header::kNeedsAck, 1));
  EXPECT_THAT(mServer.faults, IsEmpty());
}

TEST_F(ConnectionTest, WithoutKeepAliveNothingIsSentButADeferredFaultIsStillRaised) {
  Open();
  mEndPoint->DisableKeepAlive();
  mServer.lastPeer->DisableKeepAlive();
  RunFor(3000);
  EXPECT_THAT(mSent, IsEmpty());
  mEndPoint->SignalFaultEvent(77, false);
  EXPECT_THAT(mClient.faults, IsEmpty());
  RunFor(1030);
  EXPECT_THAT(mClient.faults, ElementsAre(77));
}

TEST_F(ConnectionTest, DataThatNeverGetsThroughFaultsAConnectionThatStillPings) {
  Open();
  Record([](const Datagram& sent) { return HeaderOf(sent).type != PacketType::Data; });
  Send({1});
  ASSERT_TRUE(RunUntil([&] { return mEndPoint->IsFaulty(); }, 200'000));
  EXPECT_EQ(CountSent(PacketType::Data, false), 20);
  EXPECT_THAT(mClient.faults, ElementsAre(EndPoint::kPeerLost));
}

TEST_F(ConnectionTest, DataOnAFastLinkOutlivesAnOutageThatSilenceAllows) {
  Settings().initialRTT = 0;
  Open();
  mWire.SetConditions({.loss = 1});
  Send({1});
  RunFor(4500);
  EXPECT_LT(CountSent(PacketType::Data, false), 40);
  mWire.SetConditions({});
  RunFor(300);
  EXPECT_THAT(mServer.received, ElementsAre(Bytes{1}));
  EXPECT_TRUE(mEndPoint->IsConnected());
}

TEST_F(ConnectionTest, AWindowThatWouldLoseItsOrderFaults) {
  Open();
  auto traceDevice = TraceLog::GetInstance()->SetDevice(nullptr);
  for (int i = 0; i < 32767; ++i) EXPECT_TRUE(Send({}));
  TraceLog::GetInstance()->SetDevice(std::move(traceDevice));
  EXPECT_EQ(Send({}), Result::kIOError);
  EXPECT_THAT(mClient.faults, ElementsAre(EndPoint::kPeerLost));
  EXPECT_THAT(mLog.Take(), Contains(HasSubstr("::Push going above threshold value of 30000")));
  mLog.Allow("RUDP SlidingWindow");
}

TEST_F(ConnectionTest, AMessageWithoutEndFaultsAtTheLimit) {
  Open();
  mWire.SetTap([](const Datagram&) { return false; });
  uint32_t count = 0;
  for (; mServer.faults.empty() && count < 20'000; ++count) {
    Forge(mClient, mServer,
          FromClient(PacketType::Data, Header::kReliable, 2 + count, count % 255 + 1), Bytes(960));
  }
  EXPECT_EQ(count, RUDPEndPoint::kMaxStrangersMessageSize / 960 + 1);
  EXPECT_THAT(mServer.received, IsEmpty());
}

TEST_F(ConnectionTest, PacketsBehindAGapFillNoMemory) {
  constexpr uint16_t kCount = 5000;
  Open();
  for (uint16_t id = 3; id < 3 + kCount; ++id) {
    Forge(mClient, mServer, FromClient(PacketType::Data, Header::kReliable, id));
  }
  EXPECT_LT(Packet::GetNbPackets(), kCount / 4u);
  Forge(mClient, mServer, FromClient(PacketType::Data, Header::kReliable, 2));
  EXPECT_GT(mServer.received.size(), 1000u);
}

TEST_F(ConnectionTest, WhoeverAsksAndTakesNoAnswersIsGivenUp) {
  Open();
  Record([](const Datagram&) { return false; });
  EndPoint* asker = mServer.stream.OpenEndPoint(mClient.URL());
  size_t count = 0;
  while (count < 30'000 && asker->_Send(BufferOf(Bytes(900)).Get(), EndPoint::kReliable)) ++count;
  EXPECT_EQ(count, RUDPEndPoint::kMaxStrangersPackets);
  EXPECT_THAT(mServer.faults, ElementsAre(EndPoint::kPeerLost));
  mServer.stream.CloseEndPoint(asker);
}

TEST_F(ConnectionTest, ADisconnectWaitsForTheDataBeforeIt) {
  Open();
  Record([&](const Datagram&) { return mSent.size() > 1; });
  Send({1});
  CallContext call;
  ASSERT_TRUE(mClient.manager.Disconnect(&call, mEndPoint));
  ASSERT_TRUE(RunUntil([&] { return call.CallIsComplete(); }));
  EXPECT_TRUE(call.GetOutcome());
  EXPECT_THAT(mServer.received, ElementsAre(Bytes{1}));
  EXPECT_EQ(mServer.disconnections, 1);
  EXPECT_EQ(mClient.stream.GetConnectionCount() + mServer.stream.GetConnectionCount(), 0u);
  EXPECT_TRUE(Connect(mClient, mServer));
}

TEST_F(ConnectionTest, ALostAcknowledgementOfADisconnectIsRepeated) {
  Open();
  const auto isFirstAck = [&](const Datagram& sent) {
    return Is(sent, PacketType::Disconnect, true) && CountSent(PacketType::Disconnect, true) == 1;
  };
  Record(std::not_fn(isFirstAck));
  CallContext call;
  ASSERT_TRUE(mClient.manager.Disconnect(&call, mEndPoint));
  EXPECT_TRUE(RunUntil([&] { return call.CallIsComplete(); }, 1000));
  EXPECT_EQ(mServer.disconnections, 1);
}

TEST_F(ConnectionTest, APeerThatReturnsAtOnceCanLeaveAgain) {
  const Time start = Time::GetTime();
  for (int visit = 1; visit <= 2; ++visit) {
    Open();
    CallContext call;
    ASSERT_TRUE(mClient.manager.Disconnect(&call, mEndPoint));
    EXPECT_TRUE(RunUntil([&] { return call.CallIsComplete(); }, 1000));
    EXPECT_EQ(mServer.disconnections, visit);
    // The next visit starts when the clock has the same low byte.
    RunFor(start + visit * 1024 - Time::GetTime());
  }
}

TEST_F(ConnectionTest, ADisconnectOnAFastLinkOutlivesAShortOutage) {
  Settings().initialRTT = 0;
  Open();
  mWire.SetConditions({.loss = 1});
  CallContext call;
  ASSERT_TRUE(mClient.manager.Disconnect(&call, mEndPoint));
  RunFor(2500);
  mWire.SetConditions({});
  RunFor(300);
  EXPECT_EQ(mServer.disconnections, 1);
  EXPECT_TRUE(call.CallIsComplete());
}

TEST_F(ConnectionTest, OneHostCannotOpenConnectionsWithoutEnd) {
  constexpr uint32_t kLimit = 256;
  Open();
  for (uint16_t port = 10'000; port < 10'000 + kLimit; ++port) {
    const InetAddress from(InetAddress::kLoopback, port);
    const auto forge = [&](PacketType type, uint32_t signature) {
      PacketOut packet(nullptr, type, Header::kNeedsAck | Header::kReliable);
      packet.Header().source = mClientHeader.source;
      packet.Header().destination = mClientHeader.destination;
      packet.Header().sessionID = 1;
      packet.Header().signature = signature;
      mWire.Inject({from, mServer.Address(), PackedBytes(packet)});
      Dispatch();
    };
    forge(PacketType::Syn, 0);
    forge(PacketType::Connect, HeaderOf(mSent.back()).connectionSignature);
  }
  EXPECT_EQ(mServer.stream.GetConnectionCount(), kLimit);
  EXPECT_TRUE(mEndPoint->IsConnected());
}

TEST_F(ConnectionTest, AHandlerMayCloseOrKeepAnEndPointThatIsBeingReleased) {
  struct Handler : EndPointEventHandler {
    void Receive(EndPoint* endPoint, Buffer*) override { kept.SetSourceEndPoint(endPoint); }
    void FaultDetection(EndPoint*, uint32_t) override {}
    void PeerDisconnected(EndPoint* endPoint) override {
      endPoint->Close();
      Scheduler::GlobalSingleThreadSpecialDispatch();
    }
    Message kept;
  } handler;
  mServer.manager.RegisterConnectionFilter([&](Buffer*, Buffer*, EndPoint* endPoint) {
    endPoint->RegisterEventHandler(&handler);
    return endPoint->Open();
  });
  Open();
  Forge(mClient, mServer, FromClient(PacketType::Data, Header::kReliable, 3));
  Forge(mClient, mServer, FromClient(PacketType::Disconnect, Header::kReliable, 2));
  RunFor(100);
  EXPECT_EQ(mServer.stream.GetConnectionCount(), 0u);
  EXPECT_TRUE(handler.kept.GetSourceEndPoint()->PeerIsDisconnected());
}

TEST_F(ConnectionTest, PacketsOfAnotherSenderOrSessionAreNotTaken) {
  Open();
  Header header = FromClient(PacketType::Data, Header::kNeedsAck, 0);
  ++header.signature;
  Forge(mClient, mServer, header, {1});
  EXPECT_THAT(mLog.Take(), ElementsAre(HasSubstr("Bad Signature")));

  header = FromClient(PacketType::Data, Header::kNeedsAck, 0);
  ++header.sessionID;
  Forge(mClient, mServer, header, {1});
  EXPECT_THAT(mServer.received, IsEmpty());
  EXPECT_THAT(mSent, IsEmpty());

  header.type = PacketType::Connect;
  Forge(mClient, mServer, header);
  EXPECT_THAT(mServer.faults, ElementsAre(0x80050009));
}

TEST_F(ConnectionTest, ARestartedPeerIsKnownByItsSignatureEvenWithTheSameSession) {
  Open();
  Header header = FromClient(PacketType::Connect, Header::kNeedsAck | Header::kReliable, 1);
  Forge(mClient, mServer, header);
  EXPECT_THAT(mServer.faults, IsEmpty());
  ++header.connectionSignature;
  Forge(mClient, mServer, header);
  EXPECT_THAT(mServer.faults, ElementsAre(0x80050009));
}

TEST_F(ConnectionTest, AForgedSynAcknowledgementChangesNothing) {
  Open();
  Forge(mServer, mClient,
        {.source = mServerHeader.source,
         .destination = mServerHeader.destination,
         .flags = Header::kAck | Header::kReliable,
         .sequenceID = SequenceId(1),
         .connectionSignature = 1234});
  Send({1});
  mServer.lastPeer->_Send(BufferOf({2}).Get(), EndPoint::kReliable);
  Dispatch();
  EXPECT_THAT(mServer.received, ElementsAre(Bytes{1}));
  EXPECT_THAT(mClient.received, ElementsAre(Bytes{2}));
}

TEST_F(TransportTest, ABroadcastReachesTheHandlerOnTheWellKnownPort) {
  struct Handler : TransportEventHandler {
    void Receive(ConnectionOrientedStream*, Buffer* data, const StationURL& from) override {
      heard.emplace_back(data ? BytesOf(*data) : Bytes{0xFF}, from.GetPortNumber());
    }
    std::vector<std::pair<Bytes, int>> heard;
  } handler;
  RUDPStream stream(StreamType::Replication, &Transport());
  stream.RegisterEventHandler(&handler);
  EXPECT_EQ(stream.RegisterEventHandler(nullptr), Result::kRegistrationError);
  ASSERT_TRUE(stream.StartListen(1) && Transport().StartListen(9103, nullptr, true, 0));

  EXPECT_EQ(stream.Send(StationURL("?"), BufferOf({}).Get()), Result::kInvalidURL);
  EXPECT_EQ(stream.SendBroadcast(nullptr, nullptr), Result::kInvalidArgument);
  stream.SendBroadcast(nullptr, BufferOf({1}).Get());
  stream.SendBroadcast(nullptr, BufferOf({}).Get());
  Dispatch();
  EXPECT_THAT(handler.heard, ElementsAre(std::pair(Bytes{1}, 9103), std::pair(Bytes{0xFF}, 9103)));
}

}  // namespace
}  // namespace Dideze
