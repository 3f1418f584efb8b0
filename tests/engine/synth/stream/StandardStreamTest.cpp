#include <cmath>

#include "StreamTest.h"
#include "engine/synth/Fader.h"
#include "engine/synth/stream/SlipTrack.h"
#include "engine/synth/stream/WaveFile.h"
#include "engine/synth/voice/WiiFX.h"

namespace {

constexpr float kQuiet = 0.04f;
constexpr std::array<double, 12> kBand = {200,  300,  450,  600,  800,  1000,
                                          1300, 1600, 2000, 2500, 3000, 3600};

TEST_F(StreamTest, TwelveChannelsPlayWithoutAGapAtAnyFrameRate) {
  mDisc.Write("song.mogg", MoggFile(MakeTones(kBand, 8, kQuiet)));
  for (const int pollsPerSecond : {20, 60, 240}) {
    SCOPED_TRACE(pollsPerSecond);
    Open();
    SlipTrack guitar(mStream.get(), 3);
    PlayWhenReady();
    guitar.ForceOn();

    // Repeated or missing audio would break a tone's phase, and lower its level over the whole
    // song.
    mAudio.Run(7950, pollsPerSecond);
    for (const double hz : kBand)
      EXPECT_NEAR(mAudio.ToneLevel(hz, 7900), kQuiet, kQuiet / 12) << hz;
    EXPECT_FALSE(mStream->IsFinished());

    mAudio.Run(3000, pollsPerSecond);
    EXPECT_TRUE(mStream->IsFinished());
    EXPECT_EQ(mAudio.Peak(2900), 0);
  }
}

TEST_F(StreamTest, AfterAStallLongerThanTheBufferTheChannelsAndTheClockStillAgree) {
  // Each second has a tone of its own, and the two channels cancel only while they are aligned.
  mkdisc::AudioClip song{44100, {{}, {}}};
  for (const double hz : kBand) {
    const mkdisc::AudioClip second = MakeTones({hz}, 1);
    for (const float sample : second.channels[0]) {
      song.channels[0].push_back(sample);
      song.channels[1].push_back(-sample);
    }
  }
  mDisc.Write("song.mogg", MoggFile(song));

  for (const int stallMs : {1700, 2500, 7000}) {
    SCOPED_TRACE(stallMs);
    SlipTrack guitar(&Open(), 1);
    PlayWhenReady();
    guitar.ForceOn();
    mAudio.Run(2000);
    StepMs(stallMs);
    mAudio.Run(4000);
    EXPECT_LT(mAudio.Peak(500), 0.03);

    mStream->SetVolume(0, -96);
    mAudio.Run(1500 - std::fmod(mStream->GetTime(), 1000));
    EXPECT_NEAR(mAudio.ToneLevel(kBand.at(mStream->GetTime() / 1000)), 0.25, 0.02);
  }
}

TEST_F(StreamTest, MutingAChannelRemovesItsToneAlone) {
  mDisc.Write("song.mogg", MoggFile(MakeTones(std::span(kBand).first(6), 2, kQuiet)));
  Fader* mute = Open().ChannelFaders(2).AddLocal("mute");
  PlayWhenReady();
  mute->SetVal(-96);
  mAudio.Run(300);
  for (int channel = 0; channel < 6; ++channel) {
    EXPECT_NEAR(mAudio.ToneLevel(kBand[channel]), channel == 2 ? 0 : kQuiet, 0.004) << channel;
  }

  mute->SetVal(0);
  TheSynth->SetMasterVolume(-20);
  mAudio.Run(300);
  EXPECT_NEAR(mAudio.ToneLevel(kBand[2]), kQuiet / 10, 0.0004);
}

TEST_F(StreamTest, AVirtualChannelPlaysACopyUnderItsOwnSettings) {
  mDisc.Write("song.mogg", MoggFile(MakeTones({500, 900}, 1)));
  Open().AddVirtualChannels(1);
  mStream->RemapChannel(1, 2);
  mStream->RemapChannel(7, -1);
  mStream->SetVolume(1, -96);
  mStream->SetVolume(2, -6.0206f);
  PlayWhenReady();
  mAudio.Run(300);
  EXPECT_EQ(mStream->GetNumChannels(), 3);
  EXPECT_NEAR(mAudio.ToneLevel(900), 0.125, 0.01);
}

TEST_F(StreamTest, ChannelsThatTheFileLacksAreHarmless) {
  mDisc.Write("song.mogg", MoggFile(MakeTones({500}, 1)));
  Fader* early = Open().ChannelFaders(5).AddLocal("base");
  PlayWhenReady();
  early->SetVal(-96);
  for (const int channel : {-1, 5, 32, 1000}) {
    mStream->SetVolume(channel, -96);
    mStream->SetPan(channel, 1);
    mStream->SetFX(channel, true);
    mStream->SetSlipOffset(channel, 10);
    mStream->SetSlipSpeed(channel, 2);
  }
  mAudio.Run(300);
  EXPECT_EQ(mStream->GetNumChanParams(), 1);
  EXPECT_NEAR(mAudio.ToneLevel(500), 0.25, 0.02);
}

TEST_F(StreamTest, EffectsAreHeardOnlyFromChannelsThatFeedTheirBus) {
  mDisc.Write("song.mogg", MoggFile(MakeTones({500, 900}, 0.1)));
  constexpr int kEcho = 3;
  ASSERT_TRUE(TheWiiFX->SetFX(1, kEcho));
  Open().SetFXCore(0, kFXCore1);
  PlayWhenReady();
  mStream->SetFX(0, true);
  mStream->SetFX(1, true);
  mAudio.Run(420);
  EXPECT_GT(mAudio.ToneLevel(500, 60), 0.08);
  EXPECT_LT(mAudio.ToneLevel(900, 60), 0.005);
}

TEST_F(StreamTest, APitchShiftKeepsTheKeyOfASlowedPart) {
  mDisc.Write("song.mogg", MoggFile(MakeTones({600, 2000}, 5)));
  Open().SetSpeed(0.5f);
  SlipTrack guitar(mStream.get(), 0);
  mStream->SetPitchShift(0, true);
  PlayWhenReady();
  guitar.ForceOn();
  for (int i = 0; i < 16; ++i) {
    mAudio.Run(500);
    EXPECT_NEAR(mAudio.ToneLevel(600), 0.25, 0.04) << i;
    EXPECT_LT(mAudio.ToneLevel(300), 0.01) << i;
  }
  EXPECT_NEAR(mAudio.ToneLevel(1000), 0.25, 0.02);
  EXPECT_NEAR(mStream->GetTime(), 4000, 8);
}

TEST_F(StreamTest, APitchShiftLeavesABendAlone) {
  constexpr float kSemitoneDown = 0.944f;
  mDisc.Write("song.mogg", MoggFile(MakeTones({600}, 5)));
  for (const float speed : {1.0f, 0.5f}) {
    Open().SetSpeed(speed);
    SlipTrack guitar(mStream.get(), 0);
    PlayWhenReady();
    guitar.ForceOn();
    guitar.SetSpeed(kSemitoneDown);
    for (int frame = 0; frame < 60; ++frame) {
      mStream->SetPitchShift(0, true);
      mAudio.Run(16);
    }
    EXPECT_NEAR(mAudio.ToneLevel(600 * kSemitoneDown), 0.25, 0.04) << speed;
  }
}

/// A 48 kHz file panned hard left reaches the output unchanged, so it can be followed exactly.
class ExactStreamTest : public StreamTest, public testing::WithParamInterface<const char*> {
 protected:
  static constexpr int kFrames = 4 * 48000 + 123;

  ExactStreamTest() { mSamples = WriteFile("song", 1); }

  /// Writes a sweep, and answers its samples as they decode.
  std::vector<int16_t> WriteFile(const String& name, double speed) {
    mkdisc::AudioClip clip{48000, {std::vector<float>(kFrames)}};
    for (int i = 0; i < kFrames; ++i) clip.channels[0][i] = 0.5 * std::sin(speed * 1e-6 * i * i);
    const bool mogg = GetParam() == String("mogg");
    if (mogg) {
      const std::string file = MoggFile(clip);
      mDisc.Write(name + ".mogg", file);
      const std::vector<uint8_t> ogg(file.begin() + file.find("OggS"), file.end());
      clip = *mkdisc::DecodeAudio(ogg);
    }
    std::vector<int16_t> samples;
    for (const float sample : clip.channels[0]) samples.push_back(sample * 32767);
    if (!mogg) WriteWav(mDisc.PathOf(name + ".wav"), 48000, samples);
    return samples;
  }

  Stream& OpenLeft(float startMs = 0) {
    Open(startMs).SetPan(0, -1);
    return *mStream;
  }

  /// Expects the output, from where the last call left off, to be this stretch of the samples.
  void ExpectNext(int first, int end) { ExpectNext(mSamples, first, end); }
  void ExpectNext(const std::vector<int16_t>& samples, int first, int end) {
    ASSERT_GE(mAudio.Left().size(), mChecked + end - first);
    for (int i = first; i < end; ++i) ASSERT_EQ(mAudio.Left()[mChecked++] * 32768, samples[i]) << i;
  }

  std::vector<int16_t> mSamples;
  size_t mChecked = 0;
};

TEST_P(ExactStreamTest, PlaysFromTheStartTimeToTheLastSample) {
  ASSERT_EQ(mSamples.size(), kFrames);
  for (const int startMs : {0, 125, 1500, 2750, 4000}) {
    SCOPED_TRACE(startMs);
    EXPECT_EQ(OpenLeft(startMs).GetTime(), startMs);
    PlayWhenReady();
    mAudio.Run(4200);
    mChecked = 0;
    ExpectNext(startMs * 48, kFrames);
    EXPECT_EQ(mAudio.Left()[mChecked], 0);
  }
}

TEST_P(ExactStreamTest, LoopsBetweenTwoSamplesWhileTheTimeRunsOn) {
  OpenLeft().SetJump(2500, 750);
  PlayWhenReady();
  mAudio.Run(8000);
  ExpectNext(0, 120000);
  for (int lap = 0; lap < 3; ++lap) ExpectNext(36000, 120000);
  EXPECT_NEAR(mStream->GetTime(), 8000, 8);
}

TEST_P(ExactStreamTest, LoopsAtTheEndOfTheData) {
  for (const float jumpMs : {Stream::kStreamEnd, 60000.0f}) {
    OpenLeft().SetJump(jumpMs, 0);
    PlayWhenReady();
    mAudio.Run(12100);
    mChecked = 0;
    for (int lap = 0; lap < 3; ++lap) ExpectNext(0, kFrames);
  }
}

TEST_P(ExactStreamTest, JumpsOnceToAnotherFile) {
  const std::vector<int16_t> outro = WriteFile("outro", 2);
  OpenLeft().SetJump(1000, 500, "outro");
  PlayWhenReady();
  mAudio.Run(6000);
  ExpectNext(0, 48000);
  ExpectNext(outro, 24000, kFrames);
  EXPECT_TRUE(mStream->IsFinished());
}

TEST_P(ExactStreamTest, ResyncStartsOverWithTheSettingsKept) {
  OpenLeft();
  PlayWhenReady();
  mAudio.Run(300);
  mStream->Resync(2000);
  EXPECT_FALSE(mStream->IsReady());
  EXPECT_EQ(mStream->GetTime(), 2000);
  PlayWhenReady();
  mAudio.Run(1100);
  ExpectNext(96000, 144000);
}

TEST_P(ExactStreamTest, ASlipTrackPlaysAChunkOutOfStep) {
  SlipTrack guitar(&OpenLeft(), 0);
  PlayWhenReady();
  mAudio.Run(2000);
  EXPECT_EQ(mAudio.Peak(2000), 0);

  mChecked = mAudio.Left().size();
  const float now = mStream->GetTime();
  guitar.PlayChunk(now - 125, now + 1875);
  const int first = static_cast<int>(mChecked) - 125 * 48;
  // This takes the two voices past the end of the ring, one after the other.
  for (int frame = 0; frame < 125; ++frame) {
    EXPECT_NEAR(guitar.GetCurrentOffset(), frame < 120 ? -125 : 0, frame == 120 ? 126 : 0.03)
        << frame;
    mAudio.Run(1000.0 / 60);
    guitar.Poll();
    if (frame == 119) ExpectNext(first, first + 1990 * 48);
  }
  EXPECT_FALSE(guitar.IsOn());
  EXPECT_EQ(mAudio.Peak(30), 0);
}

INSTANTIATE_TEST_SUITE_P(Formats, ExactStreamTest, testing::Values("mogg", "wav"),
                         [](const auto& info) { return info.param; });

}  // namespace
