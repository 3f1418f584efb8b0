#include <cmath>
#include <numbers>

#include "game/vocals/analysis/VocalEvaluator.h"
#include "game/vocals/analysis/VocalInterpreter.h"
#include "support/EngineTest.h"

namespace {

using testing::ElementsAre;

TEST(SpeechTest, TheLowPassHasItsKnownTaps) {
  EXPECT_THAT(VocalInterpreter::MakeLowpassFIRFilter(4000, 48000),
              ElementsAre(61, 204, 359, 503, 614, 674, 674, 614, 503, 359, 204, 61));
}

TEST(SpeechTest, AToneShowsInItsBandAtItsLevelAndSilenceInNone) {
  VocalInterpreter interpreter(48000, 8000);
  std::vector<int16_t> samples(2000);
  SpeechAnalysis analysis;
  EXPECT_EQ(VocalEvaluator::EvaluateFrame(interpreter, samples, analysis), 0);
  EXPECT_EQ(analysis, SpeechAnalysis());

  for (size_t i = 0; i < samples.size(); ++i) {
    samples[i] = static_cast<int16_t>(300 * std::sin(2 * std::numbers::pi * 1062.5 * i / 48000));
  }
  // The low-pass and the emphasis have gains of 1.11 and 0.79 here, and the taper keeps 93 %.
  const float amplitude = 300 * 1.11f * 0.79f / 2;
  const float power = VocalEvaluator::EvaluateFrame(interpreter, samples, analysis);
  EXPECT_NEAR(power, 0.93f * amplitude * amplitude / 128, 10);
  EXPECT_EQ(analysis.peaks[8], 255);
  EXPECT_LT(analysis.peaks[20], 10);
  EXPECT_NEAR(analysis.level, 59, 1);
  EXPECT_TRUE(VocalEvaluator::IsVoiced(analysis));

  SpeechAnalysis repeated;
  VocalEvaluator::EvaluateFrame(interpreter, std::span(samples).first(17), repeated);
  EXPECT_EQ(repeated, analysis);
}

TEST(SpeechTest, FramesAreComparedByTheirStretchedShape) {
  const SpeechAnalysis low{50, {255, 15}, 40};
  EXPECT_FLOAT_EQ(VocalEvaluator::ScoreFrame(low, {90, {255, 255, 15, 15}, 40}, 1), 1);
  EXPECT_FLOAT_EQ(VocalEvaluator::ScoreFrame(low, {50, {255}, 20}, 1), 0.1f);
  const float distance = std::pow(std::log(16.0f), 2.0f) / 2;
  EXPECT_NEAR(VocalEvaluator::ScoreFrame(low, {50, {255, 255}, 0}, 2),
              0.8f * std::exp(-distance / 2), 1e-5);
}

class ReferenceFileTest : public EngineTest {
 protected:
  static String Frame(const String& entries) {
    const char length = static_cast<char>(entries.size() + 2);
    return length + entries + length;
  }
  bool Use(const String& frames, char framesPerSecond = 10) {
    mDisc.Write("a.pan", String{'P', 2, framesPerSecond, 0} + frames);
    return mEvaluator.UseReferenceFile("a.pan");
  }
  /// The level of each analysis, or -1 for a failure.
  std::vector<int> LevelsAt(float ms) {
    const auto analyses = mEvaluator.GetAnalyses(ms);
    if (!analyses) return {-1};
    std::vector<int> levels;
    for (const SpeechAnalysis& analysis : *analyses) levels.push_back(analysis.level);
    return levels;
  }

  VocalEvaluator mEvaluator;
};

TEST_F(ReferenceFileTest, FollowsTheSongThroughJumpsUntilTheDataEnds) {
  String frames = Frame(String(1, 0) + String(34, 7)) + '\0';
  for (char level = 2; level < 10; ++level) frames += Frame(String(34, level));
  ASSERT_TRUE(Use(frames));
  EXPECT_THAT(LevelsAt(-1), ElementsAre(-1));
  EXPECT_THAT(LevelsAt(0), ElementsAre(0, 7));
  EXPECT_THAT(LevelsAt(10), ElementsAre());
  for (const auto& [ms, level] :
       {std::pair{870, 9}, {640, 6}, {660, 7}, {210, 2}, {1000, -1}, {300, -1}}) {
    EXPECT_THAT(LevelsAt(ms), ElementsAre(level)) << ms;
  }
}

TEST_F(ReferenceFileTest, RefusesWhatIsDamaged) {
  EXPECT_FALSE(mEvaluator.UseReferenceFile("missing.pan"));
  EXPECT_FALSE(Use(Frame(String(34, 1)), 0));
  for (const String& frames : {String(), Frame(String(9, 0)), Frame(String(20, 1)) + String(40, 0),
                               Frame(String(34, 1)).substr(0, 30)}) {
    Use(frames);
    EXPECT_THAT(LevelsAt(0), ElementsAre(-1));
  }
  EXPECT_TRUE(mEvaluator.UseReferenceFile("new.pan", 60));
  EXPECT_EQ(mDisc.Read("new.pan"), (String{'P', 2, 60, 0}));
}

}  // namespace
