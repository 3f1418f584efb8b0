#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "game/vocals/analysis/PitchDetector.h"
#include "game/vocals/analysis/VibratoDetector.h"
#include "support/audio/Singer.h"

namespace {

struct Listener {
  PitchDetector::Result Hear(int count) {
    std::vector<int16_t> samples(count);
    voice.Fill(samples, rate);
    return detector.AnalyzeBlock(samples);
  }

  int rate = 48000;
  PitchDetector detector{rate};
  SyntheticVoice voice;
};

TEST(PitchTest, SungNotesAreFoundWithinAQuarterOfASemitone) {
  constexpr float kVibrato = 0.1f;
  float worst = 0;
  for (float note = 37; note <= 83; note += 0.25f) {
    Listener listener;
    listener.voice.Sing(note, {.vibratoSemitones = kVibrato, .breath = 0.1f});
    listener.Hear(4000);
    for (int frame = 0; frame < 20; ++frame) {
      const float error = std::abs(listener.Hear(790 + frame).note - note);
      EXPECT_LT(error, kVibrato + 0.25f) << "note " << note << ", frame " << frame;
      worst = std::max(worst, error);
    }
  }
  RecordProperty("worst_semitones", std::to_string(worst));
}

TEST(PitchTest, SilenceNoiseAndAWhisperHaveNoPitch) {
  Listener listener;
  EXPECT_EQ(listener.Hear(800).note, 0);
  listener.voice.Hiss(0.9f);
  for (int frame = 0; frame < 200; ++frame) EXPECT_EQ(listener.Hear(800).note, 0);
  listener.voice.Sing(60, {.amplitude = 0.01f});
  const PitchDetector::Result whisper = listener.Hear(8000);
  EXPECT_EQ(whisper.note, 0);
  EXPECT_GT(whisper.level, 0);
}

TEST(PitchTest, AnyRateAndBlockSizeWillDo) {
  for (const int rate : {16000, 22050, 44100, 48000}) {
    Listener listener{rate};
    listener.voice.Sing(52);
    listener.Hear(8192);
    for (const int count : {0, 3, 267, 1, 1536}) {
      EXPECT_NEAR(listener.Hear(count).note, 52, 0.25) << rate << " Hz, " << count;
    }
    // The start of so long a block is skipped, which jolts the filter.
    EXPECT_NEAR(listener.Hear(8192).note, 52, 0.5) << rate << " Hz";
  }
}

int VibratoFramesInTwoSeconds(double hz, double semitones) {
  VibratoDetector detector;
  int total = 0;
  for (int frame = 0; frame < 120; ++frame) {
    const double swing = semitones * std::sin(2 * std::numbers::pi * hz * frame / 60);
    total += detector.Analyze(static_cast<float>(60 + swing));
  }
  return total;
}

TEST(VibratoTest, OnlyASmallSteadySwingCountsAndNoFrameCountsTwice) {
  EXPECT_NEAR(VibratoFramesInTwoSeconds(6, 0.5), 100, 15);
  EXPECT_EQ(VibratoFramesInTwoSeconds(6, 0), 0);
  EXPECT_EQ(VibratoFramesInTwoSeconds(6, 3), 0);
  EXPECT_EQ(VibratoFramesInTwoSeconds(2, 0.5), 0);
  EXPECT_EQ(VibratoFramesInTwoSeconds(15, 0.5), 0);
}

}  // namespace
