#include <cmath>

#include "StreamTest.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/stream/StandardStream.h"
#include "engine/synth/stream/WaveFile.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"

namespace {

using platform::Clock;

constexpr double kBlockMs = 16.0 / 3;

struct Card {
  const char* name;
  double pace;
  int burstBlocks;
  int minutes;
};

/// Plays an endless loop on a simulated sound card, which notes when the song begins.
class SongClockTest : public StreamTest {
 protected:
  ~SongClockTest() override { TheWiiSynth->GetMixer().SetPump({}); }

  void Start(const Card& card) {
    mCard = card;
    TheWiiSynth->GetMixer().SetPump({card.pace, card.burstBlocks, [this](const auto& block) {
                                       if (block.left[0] == 0) ++mSilentBlocks;
                                     }});
    WriteWav(mDisc.PathOf("song.wav"), 44100, std::vector<int16_t>(44100, 1000));
    Open().SetJump(Stream::kStreamEnd, 0);
    mAudio.Run(3000);
    PlayWhenReady();
  }

  /// The song time of the sample that the card is playing now. The card's buffer delays each block
  /// by half of what it holds beyond one, on average; that much is for calibration to take out.
  double HeardMs() const {
    const double cardMs = (Clock::Millis() - mCardStartMs) * mCard.pace;
    return cardMs - (mSilentBlocks - (mCard.burstBlocks - 1) / 2.0) * kBlockMs;
  }

  Card mCard{};
  const double mCardStartMs = Clock::Millis();
  int mSilentBlocks = 0;
};

class DriftTest : public SongClockTest, public testing::WithParamInterface<Card> {};

TEST_P(DriftTest, TheTimeStaysWithWhatIsHeardAndMovesEvenly) {
  Start(GetParam());
  mAudio.Run(1000);

  std::vector<double> worstOfMinute(mCard.minutes);
  double worstStep = 0;
  for (double& worst : worstOfMinute) {
    for (int frame = 0; frame < 60 * 60; ++frame) {
      const double frameMs = 15.0 + frame % 7 * 0.55;
      const float before = mStream->GetTime();
      StepMs(frameMs);
      TheSynth->Poll();
      worst = std::max(worst, std::abs(mStream->GetTime() - HeardMs()));
      worstStep = std::max(worstStep, std::abs(mStream->GetTime() - before - frameMs));
    }
  }
  const double worst = *std::max_element(worstOfMinute.begin(), worstOfMinute.end());
  RecordProperty("worst_error_ms", std::to_string(worst));
  EXPECT_LT(worst, 8);
  // A float resolves a quarter of a millisecond after an hour.
  EXPECT_LT(worstOfMinute.back(), worstOfMinute.front() + 1);
  EXPECT_LT(worstStep, 1);
}

INSTANTIATE_TEST_SUITE_P(Cards, DriftTest,
                         testing::Values(Card{"Fast", 1.001, 1, 60}, Card{"Slow", 0.999, 1, 60},
                                         Card{"LargeBuffer", 1.001, 8, 3}),
                         [](const auto& info) { return info.param.name; });

TEST_F(SongClockTest, PausesAndSlowFramesCostNoAccuracy) {
  Start({"Exact", 1, 1, 0});
  for (int i = 0; i < 20; ++i) {
    mAudio.Run(400 + i);
    StepMs(900);
    mAudio.Run(100);
    EXPECT_NEAR(mStream->GetTime(), HeardMs(), 3);

    mStream->Stop();
    mAudio.Run(500);
    const float paused = mStream->GetTime();
    mAudio.Run(500 + i);
    EXPECT_NEAR(mStream->GetTime(), paused, 0.5);
    mStream->Play();
  }
}

TEST_F(SongClockTest, FilteringEasesASmallErrorAndRemovesALargeOne) {
  Start({"Exact", 1, 1, 0});
  mAudio.Run(1000);
  auto& stream = static_cast<StandardStream&>(*mStream);

  // Without a poll the clock runs on and the raw time stands still.
  const float rawMs = stream.GetRawTime();
  const float errorMs = stream.GetTime() + 30 - rawMs;
  StepMs(30);
  stream.UpdateTimeByFiltering();
  EXPECT_NEAR(stream.GetTime(), rawMs + 0.9f * errorMs, 0.01);
  StepMs(30);
  stream.UpdateTimeByFiltering();
  EXPECT_NEAR(stream.GetTime(), rawMs, 0.01);
}

TEST_F(SongClockTest, AnInterruptionHoldsTheTimeUntilTheOutermostResume) {
  Start({"Exact", 1, 1, 0});
  mAudio.Run(1000);
  Script("{synth home_pause_voices 1} {synth home_pause_voices 1} {synth home_pause_voices 0}");
  mAudio.Run(1000);
  EXPECT_NEAR(mStream->GetTime(), 1000, 12);
  Script("{synth home_pause_voices 0}");
  mAudio.Run(1000);
  EXPECT_NEAR(mStream->GetTime(), HeardMs(), 3);
  EXPECT_NEAR(mStream->GetTime(), 2000, 12);
}

}  // namespace
