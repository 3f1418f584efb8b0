#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "game/net/voice/VoicePacer.h"
#include "platform/machine/Clock.h"

namespace {

constexpr int kInputRate = 48000;
constexpr int kOutputRate = 8000;
constexpr int kAmplitude = 10000;
constexpr int kFrameMs = 10;

class VoicePacerTest : public testing::Test {
 protected:
  VoicePacerTest() {
    platform::Clock::SetStepped(true);
    mPacer.Start(kOutputRate);
  }

  void Hear(double hz, int ms) {
    for (; ms > 0; ms -= kFrameMs) {
      platform::Clock::Step(kFrameMs * platform::Clock::kNanosPerMilli);
      std::array<int16_t, kInputRate * kFrameMs / 1000> samples;
      for (int16_t& sample : samples) {
        sample = kAmplitude * std::sin(2 * std::numbers::pi * hz * mHeard++ / kInputRate);
      }
      mPacer.Add(samples, kInputRate);
    }
  }
  void HearNothing(int ms) {
    platform::Clock::Step(ms * platform::Clock::kNanosPerMilli);
    mPacer.Add({}, kInputRate);
  }
  /// The largest sample of each packet.
  std::vector<int> TakePeaks() {
    std::vector<int> peaks;
    for (std::array<int16_t, 160> packet; mPacer.Take(packet);)
      peaks.push_back(*std::ranges::max_element(packet));
    return peaks;
  }

  VoicePacer mPacer;
  int mHeard = 0;
};

TEST_F(VoicePacerTest, KeepsSpeechAndLeavesOutWhatTheOutputCannotHold) {
  Hear(1000, 400);
  EXPECT_NEAR(TakePeaks().back(), kAmplitude, kAmplitude / 20);
  Hear(5500, 400);
  EXPECT_LT(TakePeaks().back(), kAmplitude / 50);
}

TEST_F(VoicePacerTest, KeepsTimeThroughAGapAndThroughASurplus) {
  Hear(1000, 200);
  HearNothing(400);
  Hear(1000, 200);
  const std::vector<int> peaks = TakePeaks();
  EXPECT_NEAR(peaks.size(), 40, 2);
  EXPECT_EQ(std::ranges::count(peaks, 0), 20);

  mPacer.Add(std::vector<int16_t>(kInputRate), kInputRate);
  EXPECT_LE(TakePeaks().size(), 1u);
}

}  // namespace
