#include <gtest/gtest.h>

#include "engine/beatmatch/chart/VocalNote.h"
#include "game/vocals/player/NoteMatcher.h"
#include "game/vocals/player/NoteWeights.h"
#include "game/vocals/player/PhraseMeter.h"
#include "game/vocals/player/StrikeDetector.h"

namespace {

VocalNote Note(float ms, float durationMs, int pitch, int endPitch = 0) {
  return {.startPitch = pitch,
          .endPitch = endPitch ? endPitch : pitch,
          .ms = ms,
          .durationMs = durationMs};
}

TEST(NoteWeightsTest, TheCurveIsIntegratedOverPartsOfItsSlices) {
  constexpr float kSlice = NoteWeights::kSliceMs;
  NoteWeights weights(1);
  weights.SetCurve({0, 255, 51});
  EXPECT_NEAR(weights.IntegrateWeights(0.5f * kSlice, 2.5f * kSlice), (0.5 + 2 + 0.6) * kSlice,
              1e-3);
  EXPECT_NEAR(weights.IntegrateWeights(1.75f * kSlice, 1.25f * kSlice), kSlice, 1e-3);
  EXPECT_NEAR(weights.IntegrateWeights(-100, 0), 100, 1e-3) << "before the song";
  EXPECT_NEAR(weights.IntegrateWeights(1000, 1100), 100, 1e-3) << "after the curve";
}

TEST(NoteWeightsTest, LongNotesCountForLessThanTheirLengthAndTheShortestForNothing) {
  const NoteWeights weights(0.5f);
  for (const auto& [ms, weight] : {std::pair{30, 0}, {100, 175}, {250, 250}, {1000, 625}}) {
    EXPECT_FLOAT_EQ(weights.GetNoteWeight(Note(500, ms, 60)), weight) << ms;
  }
  VocalNote spoken = Note(500, 1000, 60);
  spoken.unpitched = true;
  EXPECT_EQ(weights.GetNoteWeight(spoken), 1000);
}

class NoteMatcherTest : public testing::Test {
 protected:
  static constexpr float kSlopMs = 100;
  static constexpr float kMargin = 2;

  NoteMatcher::Hit Sing(float ms, float pitch) {
    const NoteMatcher::Notes inPlay = mMatcher.GetNoteRange(mNotes, ms);
    return mMatcher.GetBestHit({ms - 16, ms, mMatcher.CorrectOctave(ms, inPlay, pitch)}, inPlay);
  }

  std::vector<VocalNote> mNotes{Note(1000, 500, 60), Note(1500, 500, 60), Note(3000, 1000, 60, 70)};
  NoteWeights mWeights{1};
  NoteMatcher mMatcher{mWeights, kSlopMs, kMargin};
};

TEST_F(NoteMatcherTest, TheScoreFallsWithTheErrorInAnyOctave) {
  for (const auto& [pitch, score] : {std::pair{60.0f, 1.0f},
                                     {61, 0.5623f},
                                     {58, 0.1f},
                                     {63, 0},
                                     {48, 1},
                                     {85, 0.5623f},
                                     {66, 0},
                                     {0, 0}}) {
    EXPECT_NEAR(Sing(1200, pitch).score, score, 1e-4) << pitch;
  }
}

TEST_F(NoteMatcherTest, NotesAreInPlayWithinTheSlopAndTheLaterWinsATie) {
  for (const auto& [ms, note] :
       {std::pair{899, -1}, {900, 0}, {1399, 0}, {1400, 1}, {2100, 1}, {2101, -1}}) {
    EXPECT_EQ(Sing(ms, 60).note, note < 0 ? nullptr : &mNotes[note]) << ms;
  }
}

TEST_F(NoteMatcherTest, ASlideMayBeSungAsEarlyOrLateAsTheSlop) {
  EXPECT_FLOAT_EQ(Sing(3500, 64).score, 1);
  EXPECT_FLOAT_EQ(Sing(3500, 66).score, 1);
  EXPECT_FLOAT_EQ(Sing(3500, 68).targetPitch, 66);
}

TEST_F(NoteMatcherTest, TheOctaveIsKeptThroughSilenceAndWrongNotes) {
  Sing(1200, 48);
  EXPECT_EQ(mMatcher.CorrectOctave(1220, mNotes, 0), 0);
  EXPECT_EQ(mMatcher.CorrectOctave(1240, mMatcher.GetNoteRange(mNotes, 1240), 63), 75);
}

TEST(PhraseMeterTest, PointsStayUnderTheCapAndEarnExtraWithEnergy) {
  PhraseMeter meter;
  meter.Begin(400);
  meter.AddFrame(50, 50);
  EXPECT_EQ(meter.Points(), 0);

  meter.RaiseCap(100);
  meter.AddFrame(150, 150);
  EXPECT_EQ(meter.Fraction(), 0.25f);

  meter.RaiseCap(1000);
  meter.SetEnergyMultiplier(2);
  meter.AddFrame(500, 500);
  EXPECT_EQ(meter.Fraction(), 1);
  EXPECT_EQ(meter.ExtraFraction(), 0.75f);
}

TEST(PhraseMeterTest, PaysWholePointsThatAddUpToTheMetersShareEvenWhenThePhraseAsksForLess) {
  PhraseMeter meter;
  meter.Begin(300);
  meter.RaiseCap(300);
  int paid = 0;
  for (int frame = 0; frame < 100; ++frame) {
    meter.AddFrame(1, 1);
    paid += meter.TakePayment(1000);
  }
  EXPECT_EQ(paid, 333);
  meter.LowerMaximum(100);
  EXPECT_EQ(meter.TakePayment(1000), 500 - 333);
  EXPECT_EQ(meter.TakePayment(1000), 0);
}

TEST(PhraseMeterTest, VibratoWinsBackTheLastFramesALittleAtATime) {
  PhraseMeter meter;
  meter.Begin(1000);
  meter.RaiseCap(1000);
  for (int frame = 0; frame < 150; ++frame) meter.AddFrame(1, frame < 145 ? 3 : 11);
  meter.ForgiveFrames(6);
  meter.PayVibrato();
  EXPECT_EQ(meter.Points(), 150 + 20);
  meter.SettleVibrato();
  EXPECT_EQ(meter.Points(), 150 + 5 * 10 + 2);
}

TEST(VocalRulesTest, AMeterMustPassAThresholdToEarnItsRating) {
  const VocalRules rules{.ratingThresholds = {0.25f, 0.5f, 0.7f, 0.9f}};
  for (const auto& [fraction, rating] : {std::pair{0.25f, 0}, {0.26f, 1}, {0.9f, 3}, {0.91f, 4}}) {
    EXPECT_EQ(rules.CalculatePhraseRating(fraction), rating) << fraction;
  }
}

TEST(StrikeDetectorTest, EachRiseAfterADropIsOneStrike) {
  StrikeDetector detector({.rise = 10, .drop = 5}, 100);
  std::vector<int> strikes;
  for (const int level : {50, 0, 10, 11, 40, 36, 60, 54, 30, 41, 90}) {
    if (detector.Feed(level)) strikes.push_back(level);
  }
  EXPECT_EQ(strikes, (std::vector{11, 41}));
}

}  // namespace
