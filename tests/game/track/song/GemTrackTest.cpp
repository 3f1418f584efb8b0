// The highway in a running song.

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/users/DuviUser.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/play/SmallSongTest.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemTrack.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr float kFrameMs = 1000.0f / App::kFramesPerSecond;

MATCHER(IsGreen, "") {
  return arg.green > 140 && arg.green > arg.red + 60 && arg.green > arg.blue + 40;
}
MATCHER(IsRed, "") { return arg.red > 110 && arg.red > arg.green + 60 && arg.red > arg.blue + 20; }

class GemTrackTest : public SmallSongTest {
 protected:
  static GemTrack& TheTrack() { return dynamic_cast<GemTrack&>(*PlayerOf(0).GetTrack()); }
  static GemTrackDir& Dir() { return *TheTrack().GetTrackDir(); }
  static int NumTails() { return Dir().Find<RndGroup>("tails.grp")->Objects().size(); }

  /// Where a widget's instances lie, in beats.
  static std::vector<float> Beats(std::string_view widget) {
    std::vector<float> beats;
    for (const Transform& instance : Dir().Find<TrackWidget>(widget)->Instances()) {
      beats.push_back(std::round(Dir().YToSeconds(instance.v.y) * 200) / 100);
    }
    return beats;
  }

  /// The part of the screen that shows so much of the road about a place on it.
  static Picture::Region Around(const Vector3& place, float reach) {
    Vector2 from;
    Vector2 to;
    Dir().Cam()->WorldToScreen(place + Vector3{-reach, reach, 0}, from);
    Dir().Cam()->WorldToScreen(place + Vector3{reach, -reach, 0}, to);
    return {from.x, from.y, to.x - from.x, to.y - from.y};
  }

  static Picture::Region InLane(int slot, float beat, float reach) {
    return Around(Dir().MakeWidgetXfm(slot, Ms(beat) / 1000).v, reach);
  }

  static Picture::Region InsideSmasher(int slot) {
    return Around(dynamic_cast<RndDir&>(*TheTrack().GetSmasher(slot)).WorldXfm().v, 1);
  }

  /// The frame that is nearest to that time.
  Picture PictureAt(float ms, std::string_view name) {
    Band().RunToMs(ms - 1.5f * kFrameMs);
    return DrawnScreenshot(name);
  }

  static void TurnLefty() {
    PlayerOf(0).GetUser()->GetGameplayOptions()->SetLefty(true);
    PlayerOf(0).UpdateLeftyFlip();
  }
};

TEST_F(GemTrackTest, AGemReachesTheNowBarOnTheFrameOfItsTime) {
  mGuitar.Gem(Tick(8), {0});
  Begin({{kTrackGuitar}}, 16);
  Band()[0].SetIdle(true);

  const Picture before = PictureAt(Ms(8) - 5 * kFrameMs, "track/gem_before");
  EXPECT_EQ(before.Share(IsGreen(), InsideSmasher(0)), 0);
  const Picture due = PictureAt(Ms(8), "track/gem_due");
  EXPECT_GT(due.Share(IsGreen(), InsideSmasher(0)), 0.8f);

  const float gemY = Dir().Find<TrackWidget>("gem_green.wid")->Instances().front().v.y;
  const float barY = dynamic_cast<RndDir&>(*TheTrack().GetSmasher(0)).WorldXfm().v.y;
  EXPECT_NEAR(1000 * Dir().YToSeconds(gemY - barY), Ms(8) - PlayerOf(0).PollMs(), 1);
}

TEST_F(GemTrackTest, AHitGemIsGoneAndAMissedOnePasses) {
  mGuitar.Gem(Tick(8), {0}).Gem(Tick(12), {0});
  Begin({{kTrackGuitar}}, 20);
  Band()[0].Skip([](int gem) { return gem == 1; });

  const Picture hit = PictureAt(Ms(8) + 120, "track/gem_hit");
  EXPECT_EQ(hit.Share(testing::AnyOf(IsGreen(), IsRed()), InLane(0, 8, 4)), 0);
  const Picture missed = PictureAt(Ms(12) + 150, "track/gem_missed");
  EXPECT_GT(missed.Share(IsRed(), InLane(0, 12, 4)), 0.05f);
  EXPECT_THAT(Beats("gem_green.wid"), IsEmpty());
  EXPECT_THAT(Beats("gem_miss.wid"), ElementsAre(12));
}

TEST_F(GemTrackTest, LeftyFlipMirrorsTheLanes) {
  mGuitar.Gem(Tick(8), {0});
  Begin({{kTrackGuitar}}, 16);
  const Picture right = PictureAt(Ms(7), "track/right_handed");
  const Picture::Region greens = right.BoundsOf(IsColor(34, 224, 90, 25));
  EXPECT_LT(greens.x + greens.width, 0.5f);

  TurnLefty();
  const Picture left = DrawnScreenshot("track/left_handed");
  const Picture::Region mirrored = left.BoundsOf(IsColor(34, 224, 90, 25));
  EXPECT_NEAR(mirrored.x + mirrored.width, 1 - greens.x, 0.01f);
  EXPECT_NEAR(mirrored.x, 1 - (greens.x + greens.width), 0.01f);
}

TEST_F(GemTrackTest, ALeftHandedDrummerHasTheSnareOnTheRightInGreen) {
  mDrums.Gem(Tick(8), {0, 1});
  Begin({{kTrackDrum}}, 16);
  RunToBeat(7);
  EXPECT_THAT(Beats("pad_red.wid"), ElementsAre(8));
  TurnLefty();
  EXPECT_THAT(Beats("pad_red.wid"), IsEmpty());
  EXPECT_THAT(Beats("kick.wid"), ElementsAre(8));
  ASSERT_THAT(Beats("pad_green.wid"), ElementsAre(8));
  EXPECT_GT(Dir().Find<TrackWidget>("pad_green.wid")->Instances().front().v.x, 0);
}

TEST_F(GemTrackTest, AMissingWidgetIsReportedOnceAndTheSongPlaysOn) {
  Run(mGuitar, 8, 12);
  Begin({{kTrackGuitar}}, 24);
  delete Dir().Find<TrackWidget>("gem_red.wid");
  Band().Finish();
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("gem_red.wid")));
  EXPECT_EQ(PlayerOf(0).GetTotalHits(), 12);
}

TEST_F(GemTrackTest, EnergyGemsTurnPlainWhenTheirPhraseIsMissed) {
  Phrase(mGuitar, 8);
  Begin({{kTrackGuitar}}, 16);
  Band()[0].Skip([](int gem) { return gem == 1; });
  RunToBeat(8.5f);
  EXPECT_THAT(Beats("gem_blue_star.wid"), ElementsAre(10));
  RunToBeat(9.5f);
  EXPECT_THAT(Beats("gem_blue_star.wid"), IsEmpty());
  EXPECT_THAT(Beats("gem_blue.wid"), ElementsAre(10));
}

TEST_F(GemTrackTest, AHeldChordBurnsItsTailsAndItsGemsStayGone) {
  mGuitar.Gem(Tick(8), {0, 1}, Tick(4)).Gem(Tick(20), {0});
  Begin({{kTrackGuitar}}, 24);
  RunToBeat(8.2f);
  TheTrack().UpdateGems();
  EXPECT_THAT(Beats("gem_red.wid"), IsEmpty());
  EXPECT_EQ(NumTails(), 2);

  const Picture held = PictureAt(Ms(10), "track/sustain");
  EXPECT_GT(held.Share(IsGreen(), InLane(0, 11, 2)), 0.2f);
  EXPECT_GT(held.Share(IsRed(), InLane(1, 11, 2)), 0.2f);
  EXPECT_EQ(held.Share(IsGreen(), InLane(0, 9.8f, 2)), 0);
  RunToBeat(14);
  EXPECT_EQ(NumTails(), 0);
}

TEST_F(GemTrackTest, EveryAttemptStartsWithItsFirstGemsAndLines) {
  mGuitar.Gem(Tick(1), {0}, Tick(6), kDifficultyEasy).Gem(Tick(12), {1}, 60, kDifficultyEasy);
  Begin({{kTrackGuitar, kDifficultyEasy}}, 16);
  for (int attempt = 0; attempt < 2; ++attempt) {
    RunToBeat(0);
    EXPECT_THAT(Beats("gem_green.wid"), ElementsAre(1));
    EXPECT_THAT(Beats("bar_measure.wid"), ElementsAre(0, 4));
    EXPECT_EQ(NumTails(), 1);
    RunToBeat(3);
    Script("{game_restart}");
    ASSERT_TRUE(Band().RunUntil([] { return TheTaskMgr->Seconds(TaskMgr::kVideoTime) < 0; }));
  }
}

TEST_F(GemTrackTest, ANewAttemptDoesNotFinishTheLightsOfTheLast) {
  Phrase(mGuitar, 8);
  Begin({{kTrackGuitar}}, 16);
  const auto isLit = [] { return Dir().Find<RndDrawable>("sweep.mesh")->Showing(); };
  ASSERT_TRUE(Band().RunUntil(isLit));
  Script("{game_restart}");
  Band().RunFrame();
  EXPECT_FALSE(Band().RunUntil(isLit, 1));
}

TEST_F(GemTrackTest, LinesMarkTheMeasuresAndASoloIsLaidOnce) {
  Run(mGuitar, 8, 4);
  mGuitar.Note(Tick(8), kSoloNote, Tick(4));
  Begin({{kTrackGuitar}}, 16);
  RunToBeat(7.9f);
  EXPECT_THAT(Beats("bar_measure.wid"), ElementsAre(8));
  EXPECT_THAT(Beats("bar_beat.wid"), testing::IsSupersetOf({9}));
  EXPECT_THAT(Beats("bar_half_beat.wid"), testing::IsSupersetOf({8.5f, 9.5f}));
  RunToBeat(11);
  EXPECT_THAT(Beats("guitar_solo_mask.wid"), ElementsAre(8));
}

TEST_F(GemTrackTest, ADrummerWithEnergyGetsAFillThatEndsInOneCrash) {
  for (const int beat : {4, 10}) Phrase(mDrums, beat);
  Run(mDrums, 16, 16);
  constexpr int kFillOnRed = 121;
  mDrums.Note(Tick(1), kFillOnRed, Tick(1)).Fill(Tick(24.25f), Tick(1.75f));
  Begin({{kTrackDrum}}, 36);
  PictureAt(Ms(24.2f), "track/drum_fill");
  for (const char* lane : {"drum_mash_red.wid", "drum_mash_blue.wid"}) {
    EXPECT_THAT(Beats(lane), ElementsAre(24.25f));
  }
  EXPECT_THAT(Beats("crash_green.wid"), ElementsAre(26));
}

TEST_F(GemTrackTest, ADrummerWhoDeploysJustBeforeTheFreeEndingKeepsItsLanes) {
  for (const int beat : {4, 10}) Phrase(mDrums, beat);
  mEvents.Text(Tick(20), "[coda]");
  mDrums.Fill(Tick(20), Tick(4)).Gem(Tick(26), {1});
  Begin({{kTrackDrum}}, 32);
  RunToBeat(19);
  ASSERT_TRUE(PlayerOf(0).DeployDuviEnergyIfPossible());
  RunToBeat(19.5f);
  EXPECT_THAT(Beats("drum_mash_red.wid"), ElementsAre(20));
}

TEST_F(GemTrackTest, AFillJustBeforeTheFreeEndingKeepsItsLanes) {
  for (const int beat : {4, 10}) Phrase(mDrums, beat);
  mEvents.Text(Tick(27), "[coda]");
  mDrums.Fill(Tick(24), Tick(2)).Fill(Tick(27), Tick(4)).Gem(Tick(32), {1});
  Begin({{kTrackDrum}}, 38);
  RunToBeat(25.5f);
  EXPECT_THAT(Beats("drum_mash_red.wid"), ElementsAre(24, 27));
}

TEST_F(GemTrackTest, TheCrashThatClosesAFillIsGoneOnceItIsHitEvenIfTheFillWasLeftOut) {
  for (const int beat : {4, 10}) Phrase(mDrums, beat);
  mDrums.Fill(Tick(24), Tick(4)).Gem(Tick(28), {4}).Gem(Tick(34), {1});
  Begin({{kTrackDrum}}, 38);
  RunToBeat(27.5f);
  EXPECT_THAT(Beats("crash_green.wid"), ElementsAre(28));
  RunToBeat(28.2f);
  EXPECT_THAT(Beats("crash_green.wid"), IsEmpty());
  EXPECT_FALSE(PlayerOf(0).IsDeployingDuviEnergy());
}

TEST_F(GemTrackTest, TheGemsOfADisabledLaneAreNeitherShownNorPlayed) {
  mDrums.Gem(Tick(8), {0}).Gem(Tick(9), {0}).Gem(Tick(10), {1});
  Begin({{kTrackDrum}}, 16);
  RunToBeat(2);
  EXPECT_NEAR(TheTrack().NextKickNoteMs(), Ms(6), kFrameMs);
  TheTrack().DisableSlot(0);
  RunToBeat(7.9f);
  EXPECT_THAT(Beats("kick.wid"), IsEmpty());
  std::vector<bool> playable;
  for (const GameGem& gem : TheSongDB->GetGems(PlayerOf(0).GetTrackNum())) {
    playable.push_back(gem.PlayableBy(PlayerOf(0).GetSlot()));
  }
  EXPECT_THAT(playable, ElementsAre(false, false, true));
  RunToBeat(9.5f);
  EXPECT_EQ(TheTrack().NextKickNoteMs(), GemTrack::kNoKickNote);
}

}  // namespace
