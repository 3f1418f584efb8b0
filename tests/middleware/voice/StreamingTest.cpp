#include <random>

#include "middleware/support/MiddlewareTest.h"
#include "middleware/voice/GSMCodec.h"
#include "middleware/voice/StreamingProtocol.h"
#include "middleware/voice/Tones.h"
#include "support/fuzz/Fuzz.h"

namespace Dideze {
namespace {

using testing::ElementsAre;

TEST(GSMCodecTest, AFrameIsAsManyBlocksAsFitAndAtLeastOne) {
  for (const auto& [milliseconds, blocks] : {std::pair{0, 1}, {19, 1}, {20, 1}, {59, 2}}) {
    const GSMCodec codec(milliseconds);
    EXPECT_EQ(codec.GetNbSamplesPerFrame(), 160 * blocks);
    EXPECT_EQ(codec.GetNbBytesPerEncodedFrame(), 33 * blocks);
    EXPECT_EQ(codec.GetFormat().GetRawPacketBytes(), 320u * blocks);
    EXPECT_EQ(codec.GetCompressionRatio(), 320.0f / 33);
  }
}

TEST(GSMCodecTest, EachBlockOfAFrameIsCodedAndADamagedOneIsSilent) {
  const GSMCodec codec(60);
  Samples samples;
  for (const int tone : {1, 4, 2}) std::ranges::copy(Tone(tone), std::back_inserter(samples));
  Bytes frame(99);
  codec.Encode(*codec.CreateEncoderState(), samples, frame);
  for (const int start : {0, 33, 66}) EXPECT_EQ(frame[start] >> 4, 0xD) << "The block's signature";

  frame[66] = 0;
  Samples heard = Tone(6, samples.size());
  codec.Decode(*codec.CreateDecoderState(), frame, heard);
  const auto toneAt = [&](int start) { return ToneIn(std::span(heard).subspan(start, 160)); };
  EXPECT_THAT((std::array{toneAt(0), toneAt(160), toneAt(320)}), ElementsAre(1, 4, kSilence));
}

TEST(CodecManagerTest, AnIDKeepsItsFirstCodec) {
  const GSMCodec first(20);
  const GSMCodec second(40);
  CodecManager codecs;
  EXPECT_TRUE(codecs.RegisterCodec(0, &first));
  EXPECT_FALSE(codecs.RegisterCodec(0, &second));
  EXPECT_EQ(codecs.GetCodec(0), &first);
  EXPECT_EQ(codecs.GetCodec(255), nullptr);
  codecs.UnregisterCodec(0);
  EXPECT_TRUE(codecs.RegisterCodec(0, &second));
}

class StreamingTest : public MiddlewareTest {
 protected:
  static constexpr uint8_t kStream = 9;
  static constexpr int kDelayMs = 200;

  StreamingTest() {
    mSender.Open(kStream);
    mReceiver.Open(kStream);
  }

  Bytes Prepare(const Samples& samples) {
    Buffer packet;
    mSender.PreparePacket(samples, packet);
    return BytesOf(packet);
  }

  /// Has the samples travel as they are, so that a packet can say which one it is.
  void UseLabels() {
    mSender.SetCodec(nullptr);
    mReceiver.SetCodec(nullptr);
  }
  /// The packet of that index, whose samples are the index plus 1.
  static Bytes Labelled(int index) {
    Bytes packet{kStream, static_cast<uint8_t>(index)};
    for (int i = 0; i < kPacketSamples; ++i) {
      packet.push_back(static_cast<uint8_t>(index + 1));
      packet.push_back(static_cast<uint8_t>((index + 1) >> 8));
    }
    return packet;
  }
  /// Waits for that many turns, and gives the index played at each, or kSilence.
  std::vector<int> Play(int turns) {
    std::vector<int> played;
    for (Samples samples = Tone(0); std::ssize(played) < turns; StepClock(kPacketMs / 2)) {
      if (mReceiver.Read(samples) == StreamingProtocol::kPlayed) {
        played.push_back(samples.back() - 1);
      }
    }
    return played;
  }

  const GSMCodec mCodec{kPacketMs};
  StreamingProtocol mSender{mCodec, kDelayMs};
  StreamingProtocol mReceiver{mCodec, kDelayMs};
};

TEST_F(StreamingTest, PacketsAreAppendedAndNumberedInOneByte) {
  Buffer packets;
  for (int i = 0; i < 257; ++i) mSender.PreparePacket(Tone(0), packets);
  ASSERT_EQ(packets.GetContentSize(), 257u * 35);
  for (int i = 0; i < 257; ++i) {
    const auto packet = packets.GetContent().subspan(35 * i, 35);
    ASSERT_THAT((std::array<int, 3>{packet[0], packet[1], packet[2] >> 4}),
                ElementsAre(kStream, i % 256, 0xD));
  }
}

TEST_F(StreamingTest, WithoutACodecTheSamplesTravelAsTheyAre) {
  UseLabels();
  EXPECT_EQ(Prepare(Samples(kPacketSamples, 1)), Labelled(0));
}

TEST_F(StreamingTest, EachTurnComesJustAfterItsTimeAndAGapIsSilent) {
  Samples samples = Tone(0);
  StepClock(kDelayMs);
  EXPECT_EQ(mReceiver.Read(samples), StreamingProtocol::kNotYet);
  EXPECT_EQ(samples, Tone(0));
  StepClock(1);
  EXPECT_EQ(mReceiver.Read(samples), StreamingProtocol::kPlayed);
  EXPECT_EQ(samples, Samples(kPacketSamples));
  StepClock(kPacketMs - 1);
  EXPECT_EQ(mReceiver.Read(samples), StreamingProtocol::kNotYet);
  StepClock(1);
  EXPECT_EQ(mReceiver.Read(samples), StreamingProtocol::kPlayed);
}

TEST_F(StreamingTest, ForeignShortAndLatePacketsAreDropped) {
  UseLabels();
  Bytes foreign = Labelled(0);
  ++foreign[0];
  Bytes cut = Labelled(1);
  cut.pop_back();
  for (const Bytes& packet : {foreign, cut, Bytes{kStream}, Bytes{}, Labelled(2)}) {
    mReceiver.ReceivePacket(packet);
  }
  EXPECT_THAT(Play(3), ElementsAre(kSilence, kSilence, 2));

  mReceiver.ReceivePacket(Labelled(1));
  mReceiver.ReceivePacket(Labelled(3));
  EXPECT_THAT(Play(1), ElementsAre(3));
  EXPECT_THAT(Play(100), testing::Each(kSilence));
}

TEST_F(StreamingTest, AStragglerFromBeforeAWrapDisturbsNothing) {
  UseLabels();
  Play(254);
  for (const int index : {254, 256, 255, 257, 250, 258}) mReceiver.ReceivePacket(Labelled(index));
  EXPECT_THAT(Play(5), ElementsAre(254, 255, 256, 257, 258));
}

TEST_F(StreamingTest, VoiceComesBackAfterALongOutage) {
  UseLabels();
  mReceiver.ReceivePacket(Labelled(0));
  Play(400);
  mReceiver.ReceivePacket(Labelled(401));
  EXPECT_THAT(Play(2), ElementsAre(kSilence, 401));
}

TEST_F(StreamingTest, TheDelayGrowsWithTheLinks) {
  UseLabels();
  constexpr int kSlower = 100;
  std::vector<int> played;
  StepClock(1);
  for (int turn = 0; turn < 200; ++turn, StepClock(kPacketMs)) {
    // The first of each five is the oldest.
    const int sent = turn - (turn < kSlower ? 0 : 7);
    for (int i = sent - 4; sent % 5 == 4 && i <= sent; ++i) mReceiver.ReceivePacket(Labelled(i));
    Samples samples = Tone(0);
    if (mReceiver.Read(samples) == StreamingProtocol::kPlayed) played.push_back(samples.back() - 1);
  }
  const std::vector<int> last(played.end() - 50, played.end());
  for (int i = 0; i < 50; ++i) EXPECT_EQ(last[i], last[0] + i);
}

TEST_F(StreamingTest, AClosedStreamKeepsNothingAndReopensFromTheStart) {
  const Bytes first = Prepare(Tone(3));
  Prepare(Tone(5));
  mSender.Open(kStream);
  EXPECT_EQ(Prepare(Tone(3)), first);

  UseLabels();
  mReceiver.ReceivePacket(Labelled(0));
  mReceiver.Close();
  mReceiver.ReceivePacket(Labelled(1));
  EXPECT_THAT(Play(2), ElementsAre(kSilence, kSilence));
  mReceiver.ReceivePacket(Labelled(3));
  mReceiver.Open(kStream);
  mReceiver.ReceivePacket(Labelled(0));
  EXPECT_THAT(Play(1), ElementsAre(0));
}

// What is heard must be, sample for sample, what a decoder makes of the packets that came in time
// when it is given them in order.
TEST_F(StreamingTest, ElevenMinutesOfVoicePlayInOrderThroughLossAndReordering) {
  constexpr int kPackets = 11 * 60 * 1000 / kPacketMs;
  constexpr int kDelayTurns = kDelayMs / kPacketMs;
  std::array<Samples, kTones> tones;
  for (int tone = 0; tone < kTones; ++tone) tones[tone] = Tone(tone);
  std::minstd_rand random(1);
  std::multimap<int, Bytes> onTheWay;
  std::map<int, Bytes> inTime;
  const auto decoder = mCodec.CreateDecoderState();
  int recognised = 0;

  StepClock(1);
  for (int turn = 0; turn < kPackets; ++turn, StepClock(kPacketMs)) {
    const Bytes packet = Prepare(tones[turn % kTones]);
    const bool lost = random() % 10 == 0;
    const bool late = turn % 50 == 0;
    const int lag = late ? kDelayTurns + 2 : static_cast<int>(random() % (kDelayTurns + 1));
    if (!lost) onTheWay.emplace(turn + lag, packet);
    if (!lost && lag <= kDelayTurns) inTime.emplace(turn, packet);
    while (const auto arrival = onTheWay.extract(turn)) mReceiver.ReceivePacket(arrival.mapped());

    Samples heard(kPacketSamples, 1);
    if (const int index = turn - kDelayTurns; index >= 0) {
      Samples expected(kPacketSamples);
      if (const auto due = inTime.extract(index)) {
        mCodec.Decode(*decoder, std::span(due.mapped()).subspan(2), expected);
      }
      ASSERT_EQ(mReceiver.Read(heard), StreamingProtocol::kPlayed) << index;
      ASSERT_EQ(heard, expected) << index;
      recognised += ToneIn(heard) == index % kTones;
    }
    ASSERT_EQ(mReceiver.Read(heard), StreamingProtocol::kNotYet) << turn;
  }
  // A tenth is lost, and one in fifty of the rest is late.
  EXPECT_GT(recognised, kPackets * 8 / 10);
}

using StreamingFuzz = StreamingTest;

TEST_F(StreamingFuzz, Packets) {
  Buffer seed;
  for (const int tone : {1, 4, 2}) mSender.PreparePacket(Tone(tone), seed);
  Fuzz({FuzzSeed(seed.GetContent())}, [&](std::string_view packets) {
    mReceiver.Open(kStream);
    for (size_t at = 0; at < packets.size(); at += mReceiver.GetPacketSize()) {
      mReceiver.ReceivePacket(FuzzBytes(packets.substr(at, mReceiver.GetPacketSize())));
    }
    return Play(3).back() != kSilence;
  });
}

}  // namespace
}  // namespace Dideze
