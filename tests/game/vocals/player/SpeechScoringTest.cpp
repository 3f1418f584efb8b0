#include <cmath>

#include "engine/os/file/File.h"
#include "game/vocals/player/VocalScorer.h"
#include "support/EngineTest.h"

namespace {

constexpr int kFrameMs = 20;

/// Sounds differ in where their energy lies.
SpeechAnalysis Sound(int band) {
  SpeechAnalysis sound{.level = 120, .change = 20};
  for (int i = 0; i < 3; ++i) sound.peaks[band + i] = 255;
  return sound;
}

/// A frame for each character: a digit is a sound, and a dot is silence.
SpeechAnalysis FrameOf(char c) { return c == '.' ? SpeechAnalysis{} : Sound(3 * (c - '0')); }

MurvoState History(std::string_view frames) {
  MurvoState state(375);
  for (int i = 0; i < std::ssize(frames); ++i) {
    const SpeechAnalysis frame = FrameOf(frames[i]);
    state.Update(i * kFrameMs, {&frame, 1});
  }
  return state;
}

TEST(MurvoStateTest, KeepsOneFrameForEachTimeOfItsWindow) {
  MurvoState state = History("11111");
  EXPECT_EQ(state.Update(80, {}), 0);
  EXPECT_TRUE(state.GetLastVoiced());
  EXPECT_EQ(state.Update(415, {}), 2);
  EXPECT_EQ(state.Update(0, {}), 4) << "the clock went back";
  EXPECT_EQ(state.GetCount(), 1);
}

TEST(MurvoStateTest, OnlyAVoicedFrameTellsItsLevels) {
  EXPECT_TRUE(History("").GetLastEnergyBytes().empty());
  MurvoState state = History("11.");
  EXPECT_TRUE(state.GetLastEnergyBytes().empty());
  const SpeechAnalysis voices[] = {{.level = 90}, {.level = 10}};
  state.Update(100, voices);
  EXPECT_EQ(state.GetLastEnergyBytes(), (std::vector<uint8_t>{90, 10}));
}

TEST(MurvoStateTest, ATransitionIsScoredByItsLag) {
  const MurvoState reference = History("....1111");
  EXPECT_EQ(reference.CalculateTransitionScore(History("....2222"), 1), 1);
  EXPECT_FLOAT_EQ(reference.CalculateTransitionScore(History(".......2"), 1).value(),
                  std::exp(-1.0f));
  EXPECT_EQ(reference.CalculateTransitionScore(History("....222."), 1), 0);
  EXPECT_EQ(reference.CalculateTransitionScore(History("22222222"), 1), std::nullopt);
}

TEST(MurvoStateTest, APathThatKeepsPaceIsEvenAndSilenceMatchesNothing) {
  const MurvoState words = History("12345678");
  MurvoState::Path path;
  EXPECT_FLOAT_EQ(words.SequentialMatch(words, path, 0, 1, 1), 1);
  EXPECT_FLOAT_EQ(words.CalculateSequenceScore(words, path, 1, 1), 1);
  EXPECT_EQ(History("........").CalculateSequenceScore(History("........"), path, 1, 1), 0);

  // Standing still for 20 ms scores 20 / (1.2 * 20 + 20) at each step.
  path.assign(8, 100);
  EXPECT_FLOAT_EQ(words.SequentialMatch(History("123"), path, 0, 1, 1), 1 / 2.2f);
}

class VocalScorerTest : public EngineTest {
 protected:
  static constexpr std::string_view kWords = "....111144447777....222288885555";

  VocalScorerTest() : EngineTest("(scoring (vocals\n#include " DUVI_CONFIG_DIR "/vocals.dta\n))") {
    String file{'P', kFileVersion, 1000 / kFrameMs, 0};
    for (const char c : kWords) {
      const SpeechAnalysis frame = FrameOf(c);
      const char length = sizeof(frame) + 2;
      file += length + String(reinterpret_cast<const char*>(&frame), sizeof(frame)) + length;
      if (c == '.') file.replace(file.size() - length, length, 1, '\0');
    }
    mDisc.Write("song.pan", file);
  }

  /// Over the frames in which the reference speaks.
  static float MeanScore(std::string_view spoken, std::string_view reference = "song.pan") {
    VocalScorer scorer(kDifficultyExpert);
    scorer.Initialize(reference);
    float sum = 0;
    for (int i = 0; i < std::ssize(spoken); ++i) {
      const float score = scorer.ScoreFrame(70 + i * kFrameMs, FrameOf(spoken[i]));
      if (kWords[i] != '.') sum += score;
    }
    return sum / 24;
  }

  static constexpr char kFileVersion = 2;
};

TEST_F(VocalScorerTest, TheRightWordsBeatLateOnesWhichBeatWrongOnes) {
  const float right = MeanScore(kWords);
  const float late = MeanScore("......111144447777....2222888855");
  const float wrong = MeanScore("....999999999999....000000000000");
  EXPECT_GT(right, 0.85f);
  EXPECT_GT(right, late);
  EXPECT_GT(late, wrong);
  EXPECT_LT(wrong, 0.5f) << "the rhythm alone";
  EXPECT_EQ(MeanScore(String(kWords.size(), '.')), 0);
}

TEST_F(VocalScorerTest, WithoutAReferenceAnySpeechScoresAndSilenceDoesNot) {
  EXPECT_EQ(MeanScore("...9.........9.........9........", "missing.pan"), 1);
  EXPECT_EQ(MeanScore(String(kWords.size(), '.'), "missing.pan"), 0);
}

}  // namespace
