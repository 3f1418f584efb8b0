#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "platform/audio/Effects.h"
#include "platform/audio/Mixer.h"
#include "platform/audio/PcmRing.h"
#include "platform/audio/Sound.h"
#include "platform/machine/Clock.h"

namespace platform {
namespace {

using ::testing::Each;
using ::testing::ElementsAre;

constexpr float kFullScale = 32768.0f;
constexpr VoiceMix kHardLeft{.fader = 0, .pan = 0};

class MixerTest : public ::testing::Test {
 protected:
  MixerTest() {
    Clock::SetStepped(true);
    mMixer.emplace();
    mMixer->SetPump({.listener = [this](const StereoBlock& block) {
      for (const float sample : block.left) mLeft.push_back(sample * kFullScale);
      for (const float sample : block.right) mRight.push_back(sample * kFullScale);
    }});
  }
  ~MixerTest() override { Clock::SetStepped(false); }

  void Run(int ms) {
    Clock::Step(ms * Clock::kNanosPerMilli);
    mMixer->Poll();
  }

  int Play(const Sound& sound, std::shared_ptr<const void> owner, const VoiceMix& mix = kHardLeft,
           double rate = kOutputRate) {
    const int voice = *mMixer->AcquireVoice();
    mMixer->Load(voice, sound, std::move(owner));
    mMixer->SetRate(voice, rate);
    mMixer->SetMix(voice, mix);
    mMixer->SetRunning(voice, true);
    return voice;
  }

  int Play(const std::vector<int16_t>& samples, int loop, const VoiceMix& mix = kHardLeft,
           double rate = kOutputRate) {
    const auto ring = std::make_shared<PcmRing>(samples.size());
    ring->Write(0, samples);
    return Play({.data = ring.get(), .loop = loop}, ring, mix, rate);
  }

  std::vector<float> Left(int first, int count) const {
    return {mLeft.begin() + first, mLeft.begin() + first + count};
  }

  double Energy(int fromMs, int toMs) const {
    double energy = 0.0;
    for (const float sample : Left(fromMs * 48, (toMs - fromMs) * 48)) energy += sample * sample;
    return energy;
  }

  void SendImpulseTo(std::unique_ptr<Effect> effect) {
    mMixer->SetEffect(1, std::move(effect));
    Play({16000}, Sound::kNoLoop, {0, 0, {VoiceMix::kOff, 0, VoiceMix::kOff}});
  }

  std::optional<Mixer> mMixer;
  std::vector<float> mLeft;
  std::vector<float> mRight;
};

TEST_F(MixerTest, PlaysBigEndianSamplesOnceAndStops) {
  static constexpr uint8_t kBytes[] = {0x01, 0x00, 0xff, 0xfe, 0x00, 0x03};
  const int voice = Play({.data = Sound::BigEndianPcm{kBytes}}, nullptr);
  EXPECT_TRUE(mMixer->IsRunning(voice));
  Run(10);
  EXPECT_THAT(Left(0, 5), ElementsAre(256, -2, 3, 0, 0));
  EXPECT_THAT(mRight, Each(0.0f));
  EXPECT_FALSE(mMixer->IsRunning(voice));
}

TEST_F(MixerTest, LoopsFromTheLoopPoint) {
  const int voice = Play({1, 2, 3, 4, 5}, 2);
  Run(5);
  EXPECT_THAT(Left(0, 9), ElementsAre(1, 2, 3, 4, 5, 3, 4, 5, 3));
  EXPECT_EQ(mMixer->GetCursor(voice).frame, 2 + (kBlockFrames - 2) % 3);
}

TEST_F(MixerTest, NeverReadsOutsideTheData) {
  const std::vector<uint8_t> bytes{0, 7, 0, 8, 9};
  Play({.data = Sound::BigEndianPcm{bytes}, .start = 1, .end = 1000, .loop = 500}, nullptr);
  Play({.data = Sound::BigEndianPcm{bytes}, .start = 77}, nullptr);
  Play({.data = Sound::AdaptivePcm{std::span(bytes).first(1)}, .loop = 0}, nullptr);
  Run(10);
  EXPECT_THAT(Left(0, 4), ElementsAre(8, 0, 0, 0));
}

TEST_F(MixerTest, DecodesAdaptivePcmAndRestoresTheHistoryAtTheLoop) {
  // Predictor 1 repeats the last sample. The residuals are 1, -2, 7, zeros; then, unpredicted, -8.
  static constexpr uint8_t kPackets[] = {0x12, 0x1e, 0x70, 0, 0, 0, 0, 0, 0x04, 0x80};
  Sound::AdaptivePcm pcm{kPackets, {0, 0, 2048, 0}, {.last = 100}, {.last = 1000}};
  Play({.data = pcm, .end = 15, .loop = 1}, nullptr);
  Run(5);
  EXPECT_THAT(Left(0, 4), ElementsAre(104, 96, 124, 124));
  EXPECT_THAT(Left(13, 4), ElementsAre(124, -128, 992, 1020));
}

TEST_F(MixerTest, ResamplesCleanly) {
  const auto wave = [](double seconds) {
    return 20000 * std::sin(2 * std::numbers::pi * 1000 * seconds);
  };
  std::vector<int16_t> tone(441);
  for (size_t i = 0; i < tone.size(); ++i) tone[i] = std::lround(wave(i / 44100.0));
  Play(tone, 0, kHardLeft, 44100);
  Run(1000);
  for (int i = 2; i < kOutputRate; ++i) ASSERT_NEAR(mLeft[i], wave(i / 48000.0), 10) << i;
}

TEST_F(MixerTest, PansAtConstantPowerAndTakesLevelsInTenthsOfADecibel) {
  const int voice = Play({10000}, 0, {.fader = -200, .pan = 40});
  Run(10);
  EXPECT_NEAR(std::hypot(mLeft.back(), mRight.back()), 1000, 0.1);
  EXPECT_GT(mLeft.back(), mRight.back());

  mMixer->SetMix(voice, {.fader = VoiceMix::kOff, .pan = 40});
  Run(10);
  EXPECT_EQ(mLeft.back(), 0);
  for (size_t i = 1; i < mLeft.size(); ++i) ASSERT_NEAR(mLeft[i], mLeft[i - 1], 5) << "a click";
}

TEST_F(MixerTest, InMonoBothSidesPlayTheWholeMix) {
  mMixer->SetMono(true);
  Play({1000, 600}, Sound::kNoLoop);
  Run(5);
  EXPECT_THAT(Left(0, 3), ElementsAre(500, 300, 0));
  EXPECT_EQ(mRight, mLeft);
}

TEST_F(MixerTest, RampsTheInput) {
  mMixer->RampInput(Play({9600}, 0), 0.0f, 1.0f, 20);
  Run(30);
  EXPECT_NEAR(mLeft[480], 4800, 1);
  EXPECT_NEAR(mLeft[1200], 9600, 1);
}

TEST_F(MixerTest, ABatchTakesEffectAsAWhole) {
  {
    Mixer::Batch batch(*mMixer);
    Play({1, 2}, Sound::kNoLoop);
    Run(5);
    Play({10, 20}, Sound::kNoLoop);
  }
  Run(5);
  EXPECT_THAT(Left(kBlockFrames - 1, 4), ElementsAre(0, 11, 22, 0));
}

TEST_F(MixerTest, AFollowerKeepsAnExactDistance) {
  const std::vector<int16_t> silence(10000);
  const int leader = Play(silence, 0, kHardLeft, 44100);
  Run(50);
  const int follower = Play(silence, 0, kHardLeft, 44100);
  mMixer->Follow(follower, leader, -300);
  mMixer->SetRunning(follower, true);
  for (int i = 0; i < 10; ++i) {
    Run(7);
    EXPECT_EQ(mMixer->Distance(follower, leader), -300);
  }
}

TEST_F(MixerTest, HoldsDataUntilTheAudioThreadIsDoneWithIt) {
  auto ring = std::make_shared<PcmRing>(16);
  const std::weak_ptr<PcmRing> watch = ring;
  const int voice = Play({.data = ring.get(), .loop = 0}, ring);
  ring.reset();
  Run(5);
  mMixer->ReleaseVoice(voice);
  mMixer->Poll();
  EXPECT_FALSE(watch.expired());
  Run(5);
  EXPECT_TRUE(watch.expired());
}

TEST_F(MixerTest, HasNinetySixVoicesAndLimitsTheirSum) {
  for (int i = 0; i < kMaxVoices; ++i) Play({30000}, 0);
  EXPECT_FALSE(mMixer->AcquireVoice());
  Run(10);
  EXPECT_THAT(mLeft, Each(::testing::FloatNear(kFullScale, 0.01f)));
  mMixer->ReleaseVoice(40);
  EXPECT_EQ(mMixer->AcquireVoice(), 40);
}

TEST_F(MixerTest, TheHeardPositionIsEvenWhenTheOutputAsksInBursts) {
  mMixer->SetPump({.burstBlocks = 8});
  const int voice = Play(std::vector<int16_t>(10 * kOutputRate), 0);
  const auto heard = [&] {
    const Mixer::Cursor cursor = mMixer->GetCursor(voice);
    return cursor.frame - cursor.unheard;
  };
  Run(3000);
  const float start = heard();
  for (int ms = 1; ms <= 500; ++ms) {
    Run(1);
    ASSERT_NEAR(heard() - start, ms * 48, kBlockFrames + 48);
  }
}

TEST_F(MixerTest, TheDelayRepeatsWithFeedback) {
  SendImpulseTo(MakeEffect(DelaySettings{.delayMs = 10, .feedback = 0.5f, .volume = 0.5f}));
  Run(40);
  EXPECT_THAT((std::array{mLeft[0], mLeft[479], mLeft[480], mLeft[960]}),
              ElementsAre(16000, 0, 8000, 4000));
}

TEST_F(MixerTest, TheReverbWaitsAndThenDecaysInItsTime) {
  SendImpulseTo(MakeEffect(ReverbSettings{.time = 1.0f, .preDelay = 0.1f, .damping = 0.0f}));
  Run(1100);
  EXPECT_EQ(Energy(1, 100), 0.0);
  EXPECT_NEAR(10 * std::log10(Energy(800, 1000) / Energy(300, 500)), -30, 3);
}

TEST_F(MixerTest, TheChorusSwingsItsDelay) {
  // On a rising ramp, the difference between dry and wet tells the delay.
  std::vector<int16_t> ramp(16000);
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = static_cast<int16_t>(i);
  mMixer->SetEffect(0, MakeEffect(ChorusSettings{.delayMs = 10, .swingMs = 5, .rateHz = 4}));
  Play(ramp, 0, {0, 0, {0, VoiceMix::kOff, VoiceMix::kOff}});
  Run(300);
  EXPECT_NEAR(2 * 3000 - mLeft[3000], 15 * 48, 1);
  EXPECT_NEAR(2 * 9000 - mLeft[9000], 5 * 48, 1);
}

}  // namespace
}  // namespace platform
