#include <random>

#include "middleware/support/net/TransportTest.h"
#include "middleware/transport/nat/NATTraversalEngine.h"
#include "support/fuzz/Fuzz.h"

namespace Dideze {
namespace {

struct SilentRelay : NATRelayInterface {
  void RelayProbeRequest(const qList<StationURL>&) override {}
};

class BadInputTest : public TransportTest, public testing::WithParamInterface<Network::ECompAlgo> {
 protected:
  BadInputTest() {
    mLog.Allow("");
    Network::UseCompressionAlgorithm(GetParam());
    Settings(StreamType::BackEnd).bundling.Enable(0);
    mEngine.RegisterRelay(&mRelay);
    mEngine.SetLocalCID(1);
  }
  ~BadInputTest() override {
    mEngine.UnregisterRelay();
    Network::UseCompressionAlgorithm(Network::ZLib);
  }

  uint32_t Below(size_t bound) { return mRandom() % bound; }

  /// Connects, sends in both directions and disconnects. True when all of it worked.
  bool Converse(TestStation& client, TestStation& server) {
    EndPoint* endPoint = Connect(client, server);
    if (!endPoint) return false;
    const Bytes request = NoiseBytes(2500), response(3000, 'x');
    endPoint->_Send(BufferOf(request).Get(), EndPoint::kReliable);
    endPoint->_Send(BufferOf({1}).Get(), 0);
    server.lastPeer->_Send(BufferOf(response).Get(), EndPoint::kReliable);
    RunFor(2500);
    const bool disconnected = static_cast<bool>(endPoint->_Disconnect({}, 5000));
    endPoint->Close();
    return disconnected && std::ranges::count(server.received, request) == 1 &&
           client.received == std::vector<Bytes>{response};
  }

  /// Starts from real traffic, so that many results pass the sender check and reach an end point.
  Datagram Mutate(Datagram datagram) {
    constexpr size_t kTypeAndFlags = 2, kSequenceID = 8;
    Bytes& bytes = datagram.bytes;
    bytes.pop_back();
    // Without the size field, the checksum at the end is the one that counts.
    if (Below(2) == 0) bytes[kTypeAndFlags] &= ~PacketHeader::kHasSize;
    for (int edits = 1 + Below(3); edits > 0; --edits) {
      switch (Below(10)) {
        case 0:
          return {datagram.from, datagram.to, NoiseBytes(Below(1200), mRandom())};
        case 1:
          bytes.resize(10 + Below(980), mRandom());
          break;
        case 2:
          bytes[0] = bytes[1] = Below(9) << 4 | 1;
          break;
        case 3:
        case 4:
          bytes[kTypeAndFlags] ^= 1 << Below(8);
          break;
        case 5:
        case 6:
          bytes[kSequenceID] = Below(256);
          break;
        default:
          bytes[Below(bytes.size())] = mRandom();
      }
    }
    Buffer sealed(bytes);
    sealed.AppendCheckSum(Below(8) != 0 ? StreamSettings::kDefaultChecksumSeed : 0);
    return {datagram.from, datagram.to, BytesOf(sealed)};
  }

  std::mt19937 mRandom;
  SilentRelay mRelay;
  NATTraversalEngine& mEngine = *Network::GetInstance()->GetNATTraversalEngine();
};

TEST_P(BadInputTest, AHundredThousandDatagramsHarmNoLaterConnection) {
  TestStation server(StreamType::BackEnd, true, true), victim(StreamType::BackEnd);
  Record();
  ASSERT_TRUE(Converse(victim, server));
  const std::vector<Datagram> traffic = mSent;
  mWire.SetTap({});
  ASSERT_TRUE(Connect(victim, server));

  const Datagram& connect = traffic[2];
  for (int i = 0; i < 100'000; ++i) {
    // Forged packets soon end a connection, so the server is given a new one again and again.
    if (i % 20 == 0) mWire.Inject(connect);
    mWire.Inject(Mutate(traffic[Below(traffic.size())]));
    if (i % 20 == 0) RunFor(kTickMs);
  }
  EXPECT_GT(server.received.size(), 500u) << "The mutations no longer reach an end point";

  server.received.clear();
  TestStation newcomer(StreamType::BackEnd);
  EXPECT_TRUE(Converse(newcomer, server));
}

using DatagramFuzz = BadInputTest;

// The input is datagrams from one client, each after a byte of length. They get true checksums.
TEST_P(DatagramFuzz, Conversation) {
  TestStation server(StreamType::BackEnd, true, true);
  InetAddress client;
  std::string seed;
  {
    TestStation recorded(StreamType::BackEnd);
    client = recorded.Address();
    Record();
    EndPoint* endPoint = Connect(recorded, server);
    endPoint->_Send(BufferOf(Bytes(3000, 'x')).Get(), EndPoint::kReliable);
    endPoint->_Send(BufferOf({1}).Get(), 0);
    RunFor(100);
    endPoint->_Disconnect({}, 5000);
    endPoint->Close();
    mWire.SetTap({});
    for (const Datagram& sent : mSent) {
      if (sent.from != client) continue;
      const auto unsealed = std::span(sent.bytes).first(sent.bytes.size() - 1);
      seed += static_cast<char>(unsealed.size()) + FuzzSeed(unsealed);
    }
  }
  RunFor(60'000);

  Fuzz({seed}, [&](std::string_view input) {
    server.received.clear();
    while (!input.empty()) {
      const std::string_view body = input.substr(1, static_cast<uint8_t>(input[0]));
      input.remove_prefix(1 + body.size());
      Buffer sealed(FuzzBytes(body));
      sealed.AppendCheckSum(StreamSettings::kDefaultChecksumSeed);
      mWire.Inject({client, server.Address(), BytesOf(sealed)});
      RunFor(kTickMs);
    }
    return !server.received.empty();
  });
}

INSTANTIATE_TEST_SUITE_P(Compression, BadInputTest, testing::Values(Network::ZLib, Network::LZo));
INSTANTIATE_TEST_SUITE_P(Compression, DatagramFuzz, testing::Values(Network::ZLib, Network::LZo));

}  // namespace
}  // namespace Dideze
