#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class PacketTest : public TransportTest {
 protected:
  static Ref<PacketOut> Make(PacketType type, const Bytes& payload,
                             StreamType stream = StreamType::Replication) {
    auto packet = MakeRef<PacketOut>(nullptr, type, 0x30, BufferOf(payload));
    packet->Header() = {.source = {stream, 15},
                        .destination = {stream, 1},
                        .type = type,
                        .flags = 0x30,
                        .sessionID = 0x42,
                        .signature = 0x04030201,
                        .sequenceID = SequenceId(0x0605),
                        .connectionSignature = 0x0A090807,
                        .partNumber = 0x0B};
    return packet;
  }

  /// The seed, the bytes of the wrapping sum of the whole little-endian words, and the bytes left.
  static Bytes Sealed(Bytes bytes, uint8_t seed = StreamSettings::kDefaultChecksumSeed) {
    uint32_t words = 0;
    const size_t whole = bytes.size() / 4 * 4;
    for (size_t i = 0; i < whole; ++i) words += uint32_t{bytes[i]} << (i % 4 * 8);
    uint8_t sum = seed + words + (words >> 8) + (words >> 16) + (words >> 24);
    for (size_t i = whole; i < bytes.size(); ++i) sum += bytes[i];
    bytes.push_back(sum);
    return bytes;
  }
};

TEST_F(PacketTest, EachTypeHasItsExactLayout) {
  const std::pair<PacketType, Bytes> kCases[] = {
      {PacketType::Syn, {0x1F, 0x11, 0x30, 0x42, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 0xAA, 0xBB}},
      {PacketType::Connect, {0x1F, 0x11, 0x31, 0x42, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 0xAA, 0xBB}},
      {PacketType::Data, {0x1F, 0x11, 0x32, 0x42, 1, 2, 3, 4, 5, 6, 0x0B, 0xAA, 0xBB}},
      {PacketType::Disconnect, {0x1F, 0x11, 0x33, 0x42, 1, 2, 3, 4, 5, 6, 0xAA, 0xBB}},
      {PacketType::Ping, {0x1F, 0x11, 0x34, 0x42, 1, 2, 3, 4, 5, 6, 0xAA, 0xBB}},
  };
  for (const auto& [type, bytes] : kCases) {
    EXPECT_EQ(PackedBytes(*Make(type, {0xAA, 0xBB})), Sealed(bytes));

    const Ref<PacketIn> read = UnpackedPacket(Sealed(bytes));
    ASSERT_TRUE(read);
    PacketOut again(nullptr, type, 0, read->GetPayload());
    again.Header() = read->Header();
    EXPECT_EQ(PackedBytes(again), Sealed(bytes));
  }
  EXPECT_EQ(PackedBytes(*Make(PacketType::Raw, {0xAA, 0xBB})), (Bytes{0xAA, 0xBB}));
}

TEST_F(PacketTest, BundlingAddsTheSizeAndTheKeySeedsTheChecksum) {
  Settings().bundling.Enable(0);
  Settings().SetKey("\xF0\x21");
  EXPECT_EQ(PackedBytes(*Make(PacketType::Data, {7, 8, 9})),
            Sealed({0x1F, 0x11, 0x72, 0x42, 1, 2, 3, 4, 5, 6, 0x0B, 3, 0, 7, 8, 9}, 0x11));
}

TEST_F(PacketTest, BackEndPayloadsAreCompressedThenEnciphered) {
  const Bytes payload(900, 'x');
  for (const auto algorithm : {Network::NoCompression, Network::LZo, Network::ZLib}) {
    Network::UseCompressionAlgorithm(algorithm);
    const Ref<PacketOut> packet = Make(PacketType::Ping, payload, StreamType::BackEnd);
    const Bytes wire = PackedBytes(*packet);
    EXPECT_EQ(BytesOf(*UnpackedPacket(wire)->GetPayload()), payload);
    EXPECT_EQ(BytesOf(*packet->GetPayload()), payload);
    EXPECT_EQ(wire.size() < 100, algorithm != Network::NoCompression);

    Buffer body(Bytes(wire.begin() + 10, wire.end() - 1));
    RC4Encryption().Decrypt(&body);
    EXPECT_EQ(body[0] == 'x', algorithm == Network::NoCompression);
    EXPECT_EQ(body[0] == 1, algorithm == Network::LZo);
  }
}

TEST_F(PacketTest, APayloadThatCannotBeEncipheredStaysOffTheWire) {
  TextSetting& key = RC4Encryption::DefaultKeySetting();
  const String usualKey = key.GetValue();
  key.SetValue("tiny");
  RC4Encryption keyless;
  key.SetValue(usualKey);

  Settings().encryption = &keyless;
  const Bytes wire = PackedBytes(*Make(PacketType::Ping, {0xAA, 0xBB}));
  Settings().encryption = nullptr;
  EXPECT_EQ(wire, Sealed({0x1F, 0x11, 0x34, 0x42, 1, 2, 3, 4, 5, 6}));
}

TEST_F(PacketTest, DamagedPacketsAreRefusedWithTheirReason) {
  const std::pair<Bytes, const char*> kCases[] = {
      {{0x11, 0x11, 0}, "ByteStream limit"},
      {{0x11, 0x11, 0x00, 0, 0, 0, 0, 0, 0, 0, 1}, "Unable to extract: ConnectionSignature"},
      {{0x11, 0x11, 0x02, 0, 0, 0, 0, 0, 0, 0}, "Unable to extract: PartNumber"},
      {{0x11, 0x11, 0x44, 0, 0, 0, 0, 0, 0, 0, 1}, "Unable to extract: PayloadSize"},
      {Sealed({0x11, 0x11, 0x44, 0, 0, 0, 0, 0, 0, 0, 2, 0, 7}), "Corrupted Payload size field"},
      {{0x11, 0x11, 0x04, 0, 0, 0, 0, 0, 0, 0}, "Buffer content size is smaller"},
  };
  for (const auto& [bytes, reason] : kCases) {
    EXPECT_FALSE(UnpackedPacket(bytes)) << reason;
    EXPECT_THAT(mLog.Take(), Contains(HasSubstr(reason)));
  }
  EXPECT_FALSE(UnpackedPacket(Sealed({0x91, 0x11, 0x04, 0, 0, 0, 0, 0, 0, 0})));
  EXPECT_FALSE(UnpackedPacket(Sealed({0x11, 0x11, 0x04, 0, 0, 0, 0, 0, 0, 0}, 0)));
}

TEST_F(PacketTest, AStreamTypeCanHaveItsPacketsTraced) {
  struct Lines : LogDevice, std::vector<std::string> {
    void Output(const LogEntry& entry) override { push_back(entry.line.Str()); }
  };
  auto previous = TraceLog::GetInstance()->SetDevice(std::make_unique<Lines>());
  Make(PacketType::Ping, {})->Trace(TraceLog::kTraffic);
  Settings().packetTrace = true;
  Make(PacketType::Data, {1, 2, 3})->Trace(TraceLog::kTraffic);
  const auto device = TraceLog::GetInstance()->SetDevice(std::move(previous));
  EXPECT_THAT(static_cast<Lines&>(*device),
              ElementsAre(HasSubstr("(   66)( 1541)(   32) DATA       (R W )")));
}

}  // namespace
}  // namespace Dideze
