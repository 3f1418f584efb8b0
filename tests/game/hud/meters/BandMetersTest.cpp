// The meters on the track panel.

#include "MeterTest.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/meters/CrowdMeterIcon.h"
#include "game/hud/meters/DuviCrowdMeter.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/meters/Scoreboard.h"

namespace {

TEST_F(MeterTest, AnIconFiresItsArrowOnlyOnAChangeAndIgnoresUnknownStates) {
  Load<CrowdMeterIcon>(R"((CrowdMeterIcon "icon") (UILabel "icon.lbl"))" +
                       Triggers("reset arrow_hide arrow_show deploy stop_deploy state_failed "
                                "state_failing state_normal glow"));
  EXPECT_EQ(mWarnings.Take("glow_stop.trig"), 1);
  Tell(R"({$this arrow_hide} {$this arrow_show} {$this arrow_show} {$this set_glowing 0}
          {$this set_state -1} {$this set_state 3} {$this set_state 1} {$this set_state 2})");
  EXPECT_THAT(Fired(), ElementsAre("arrow_show", "state_failing", "state_failed"));
}

class CrowdMeterTest : public MeterTest {
 protected:
  CrowdMeterTest() {
    Meter().Reset();
    Fired();
  }
  DuviCrowdMeter& Meter() { return mCrowd; }
  void Polls(int count) {
    for (int i = 0; i < count; ++i) Meter().Poll();
  }

 private:
  DuviCrowdMeter& mCrowd = Load<DuviCrowdMeter>(
      R"((DuviCrowdMeterDir "meter" (peak_value 0.9) (level_colors (0 0 0) (0 0 0) (0 1 0))
           (slot_anims "guitar.grp" "drum.grp" "bass.grp"))
         (Group "guitar.grp") (Group "drum.grp") (Group "bass.grp")
         (Mat "crowd_meter.mat") (MatAnim "crowd_meter.mnm"))" +
      Triggers("duvi_energy_deploy duvi_energy_stop disabled_start disabled_stop show_peak_arrow "
               "hide_peak_arrow"));
};

TEST_F(CrowdMeterTest, PlayersWhoPeakQueueInTheOrderOfArrivalAndCloseUp) {
  Tell(R"({$this set_val bass 1} {$this set_val "drum" 0.95} {$this set_val vocals 0.3})");
  Polls(1);
  EXPECT_FLOAT_EQ(FrameOf("bass.grp"), 1.1f);
  EXPECT_FLOAT_EQ(FrameOf("drum.grp"), 0.95f);
  EXPECT_EQ(Meter().GetPeakValue(), 0.9f);
  Meter().SetVal(kInstGuitar, 1);
  Polls(60);
  EXPECT_EQ(FrameOf("bass.grp"), 2);
  EXPECT_EQ(FrameOf("guitar.grp"), 3);
  EXPECT_EQ(FrameOf("drum.grp"), 4);

  Meter().SetVal(kInstBass, 0.5f);
  Polls(60);
  EXPECT_EQ(FrameOf("bass.grp"), 0.5f);
  EXPECT_EQ(FrameOf("guitar.grp"), 2);
  Meter().SetVal(kInstGuitar, 0.99f);
  Polls(1);
  EXPECT_THAT(Fired(), ElementsAre("show_peak_arrow", "show_peak_arrow", "show_peak_arrow",
                                   "hide_peak_arrow"));
}

TEST_F(CrowdMeterTest, ItsLightsFollowTheFirstAndTheLastPlayer) {
  Tell(R"({$this stop_deploy drum} {$this deploy drum} {$this deploy bass} {$this stop_deploy drum}
          {$this disable_player drum} {$this disable_player drum} {$this disable_player vocals}
          {$this enable_player drum} {$this enable_player bass})");
  EXPECT_THAT(Fired(), ElementsAre("duvi_energy_deploy", "disabled_start"));
  Tell("{$this stop_deploy bass} {$this enable_player vocals}");
  EXPECT_THAT(Fired(), ElementsAre("duvi_energy_stop", "disabled_stop"));
  EXPECT_EQ(Part<RndMat>("crowd_meter.mat").GetColor().r, 0);
}

TEST_F(CrowdMeterTest, ADisabledMeterTakesOnlyTheBandsRating) {
  Meter().Disable();
  Tell("{$this set_val drum 1} {$this deploy drum} {$this set_crowd 0.75}");
  Polls(1);
  EXPECT_THAT(Fired(), IsEmpty());
  EXPECT_EQ(Tell("{+ [drum] [value] {$this is_enabled}}").Float(), 0);
  EXPECT_EQ(FrameOf("crowd_meter.mnm"), 0.75f);
  EXPECT_FALSE(Meter().IsUsable());
}

class EndingBonusTest : public MeterTest {
 protected:
  EndingBonus& LoadBonus() {
    auto& bonus = Load<EndingBonus>(
        R"((EndingBonusDir "bonus") (Text "score.txt") (Mesh "tray.mesh")
           {foreach $part (guitar drum bass vocals) (UILabel {sprint $part ".lbl"})})" +
        Triggers("reset start success failure unison_start unison_end unison_succeed"));
    Tell("{$this reset}");
    Fired();
    return bonus;
  }
  /// The x of each icon that shows, in the order guitar, drum, vocals, bass.
  std::vector<float> Row() {
    std::vector<float> row;
    for (const char* name : {"guitar.lbl", "drum.lbl", "vocals.lbl", "bass.lbl"}) {
      if (Shows(name)) row.push_back(Part<UILabel>(name).LocalXfm().v.x);
    }
    return row;
  }
};

TEST_F(EndingBonusTest, LinesUpThoseWhoTakePartIfThereAreTwoOrMore) {
  Script("{new Object gamemode (is_practice FALSE) (is_duvi_arrangement TRUE)}");
  EndingBonus& bonus = LoadBonus();
  bonus.UnisonStart();
  EXPECT_THAT(Row(), ElementsAre(-1.5f, 0, 1.5f));
  bonus.Start();
  EXPECT_THAT(Row(), ElementsAre(-2.25f, -0.75f, 0.75f, 2.25f));
  EXPECT_TRUE(Shows("tray.mesh"));
  bonus.SetDisabled(kInstDrum, true);
  bonus.SetDisabled(kInstBass, true);
  bonus.UnisonStart();
  EXPECT_THAT(Row(), IsEmpty());

  Script("{gamemode set is_practice TRUE}");
  bonus.Reset();
  bonus.Start();
  EXPECT_THAT(Row(), IsEmpty());
  EXPECT_FALSE(Shows("tray.mesh"));
}

TEST_F(EndingBonusTest, AUnisonStartsAndEndsOnce) {
  LoadBonus();
  Tell("{$this unison_end} {$this unison_start} {$this unison_start} {$this unison_end}");
  Tell("{$this unison_end}");
  EXPECT_THAT(Fired(), ElementsAre("reset", "unison_start", "unison_end"));
}

TEST_F(EndingBonusTest, ACodaFailsTwoSecondsAfterItsEndUnlessItIsWonOrRestarted) {
  LoadBonus();
  Tell("{$this start} {$this coda_end}");
  SongAt(1.9f);
  EXPECT_THAT(Fired(), ElementsAre("reset", "start"));
  SongAt(2.1f);
  EXPECT_THAT(Fired(), ElementsAre("failure"));

  Tell("{$this coda_end} {$this reset}");
  SongAt(5);
  Tell("{$this set_score 950} {$this coda_end}");
  Tell("{$this success} {$this success} {$this set_score 999}");
  SongAt(10);
  EXPECT_THAT(Fired(), ElementsAre("reset", "success"));
  EXPECT_EQ(Part<RndText>("score.txt").Text(), "950");
}

class ScoreboardTest : public MeterTest {
 protected:
  Scoreboard& LoadBoard(int numStars) {
    mScenes.Write(
        "star.vesk",
        R"((RndDir "star") (MatAnim "sweep.mnm") (EventTrigger "reset.trig"))" + Triggers("full"));
    auto& board = Load<Scoreboard>(
        MakeString(R"((ScoreboardDir "board" (stars {foreach_int $i 0 %d {sprint "star" $i}}))
                      {foreach_int $i 0 5 (RndDir {sprint "star" $i} (proxy_file "star.vesk"))}
                      (Text "score.txt") (Text "score_opponent.txt") (Group "stars.grp"))",
                   numStars) +
        Triggers("gold_stars config_dazi star_battle"));
    board.Reset();
    return board;
  }
};

TEST_F(ScoreboardTest, ShowsPointsGroupedAndStarsCutToHundredths) {
  Scoreboard& board = LoadBoard(5);
  board.SetScore(1234567.9f, false);
  EXPECT_EQ(Part<RndText>("score.txt").Text(), "1,234,567");
  board.SetScore(3.456f, true);
  EXPECT_EQ(Part<RndText>("score.txt").Text(), "3.45");
  board.SetOpponentScore(500, false, true);
  EXPECT_EQ(Part<RndText>("score_opponent.txt").Text(), "-");
  board.SetConfig("dazi_star");
  EXPECT_THAT(Fired(), ElementsAre("config_dazi", "star_battle"));
  EXPECT_FALSE(Shows("stars.grp"));
}

TEST_F(ScoreboardTest, StarsFillOneAtATimeAndNeverLookFullTooSoon) {
  Scoreboard& board = LoadBoard(5);
  EXPECT_TRUE(Shows("star0") && !Shows("star1"));
  board.SetNumStars(0.5f);
  board.SetNumStars(0.96f);
  EXPECT_EQ(FrameOf("star0/sweep.mnm"), 0.5f);
  board.SetNumStars(2.5f);
  EXPECT_TRUE(Shows("star1") && !Shows("star2") && board.IsBehind(2.5f));
  board.SetNumStars(2.5f);
  board.SetNumStars(2.5f);
  EXPECT_EQ(FrameOf("star1/sweep.mnm"), 1);
  EXPECT_EQ(FrameOf("star2/sweep.mnm"), 0.5f);
  board.SetNumStars(6);
  board.SetNumStars(7);
  EXPECT_THAT(Fired(), ElementsAre("full", "full", "gold_stars"));
}

TEST_F(ScoreboardTest, ARowOfTooFewStarsFillsThoseThatItHas) {
  Scoreboard& board = LoadBoard(2);
  for (int i = 0; i < 8; ++i) board.SetNumStars(5.5f);
  EXPECT_THAT(Fired(), ElementsAre("full", "full"));
}

}  // namespace
