// The two meters on a player's track.

#include "MeterTest.h"
#include "engine/rnd/text/RndText.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/meters/StreakMeter.h"

namespace {

class StreakMeterTest : public MeterTest {
 protected:
  StreakMeter& LoadMeter() {
    return Load<StreakMeter>(
        R"((StreakMeterDir "meter") (MatAnim "meter_wipe.mnm")
           (TransAnim "multi-meter_anim.tnm" (trans "multiplier.txt"))
           (Text "multiplier.txt" (showing FALSE)))" +
        Triggers("new_streak new_streak_silent end_streak show_blue break_overdrive star_deploy "
                 "end_overdrive star_deploy_stop reset"));
  }
  const String& Text() { return Part<RndText>("multiplier.txt").Text(); }
};

TEST_F(StreakMeterTest, AnnouncesEachNewMultiplierOnceAndIgnoresOneAboveTheHighest) {
  StreakMeter& meter = LoadMeter();
  for (int multiplier : {3, 3, 5, 1}) meter.SetMultiplier(multiplier);
  EXPECT_THAT(Fired(), ElementsAre("new_streak"));
  EXPECT_EQ(Text(), "3x");
  EXPECT_TRUE(Shows("multiplier.txt"));
  SongAt(0);
  SongAt(1);
  EXPECT_FLOAT_EQ(FrameOf("multi-meter_anim.tnm"), 8);
  EXPECT_FLOAT_EQ(StreakMeter::StringToFrame("10x"), 10.2f);
}

TEST_F(StreakMeterTest, ACombinedMeterKeepsTheBandsMultiplierWhenTheStreakBreaks) {
  StreakMeter& meter = LoadMeter();
  meter.SetCombined(true);
  Tell("{$this set_multiplier 2} {$this set_duvi_multiplier 2} {$this star_deploy_stop}");
  EXPECT_EQ(Text(), "4x");
  Tell("{$this break_streak} {$this star_deploy_stop}");
  EXPECT_EQ(Text(), "2x");
  meter.SetCombined(false);
  meter.BreakStreak();
  EXPECT_THAT(Fired(), ElementsAre("new_streak", "new_streak", "star_deploy_stop",
                                   "break_overdrive", "end_overdrive", "end_streak"));
}

TEST_F(StreakMeterTest, AModeCanSilenceNewStreaks) {
  Script("{new Object gamemode (play_streak_sfx FALSE)}");
  LoadMeter().SetMultiplier(2);
  EXPECT_THAT(Fired(), ElementsAre("new_streak_silent"));
}

TEST_F(StreakMeterTest, TiltingKeepsPositionAndScale) {
  StreakMeter& meter = LoadMeter();
  Tell("{$this set_local_pos 1 2 3} {$this set_local_scale 2 3 4}");
  meter.SetPitch(90);
  EXPECT_NEAR(meter.LocalXfm().m.x.x, 2, 0.01f);
  EXPECT_NEAR(meter.LocalXfm().m.y.z, 3, 0.01f);
  EXPECT_EQ(meter.LocalXfm().v.z, 3);
}

TEST_F(StreakMeterTest, AnEmptySceneReportsEachObjectOnceAndCarriesOn) {
  Load<StreakMeter>(R"((StreakMeterDir "meter"))").SyncObjects();
  Tell("{$this set_multiplier 2} {$this set_wipe 1} {$this break_streak} {$this reset}");
  EXPECT_EQ(mWarnings.Take().size(), 11u);
}

class PowerMeterTest : public MeterTest {
 protected:
  DuviPowerMeter& LoadMeter() {
    return Load<DuviPowerMeter>(
        R"((DuviPowerMeterDir "meter") (PropAnim "duvi_meter_fill.anim")
           (Group "extend_anim.grp" (objects "duvi_meter_fill.anim")))" +
        Triggers("reset be_ready be_deploying be_filling"));
  }
  static void BeatAt(float beat) { SongAt(beat / 2); }
};

TEST_F(PowerMeterTest, ShowsTheLevelAndFiresOnlyWhenTheStateChanges) {
  DuviPowerMeter& meter = LoadMeter();
  meter.Reset();
  meter.SetEnergy(0.25f, "none", "bass");
  EXPECT_EQ(FrameOf("duvi_meter_fill.anim"), 0.25f);
  meter.SetEnergy(0.2f, "deploying", "bass");
  meter.SetEnergy(0.1f, "deploying", "bass");
  meter.SetEnergy(0.1f, "other", "bass");
  EXPECT_THAT(Fired(), ElementsAre("reset", "be_filling", "be_deploying"));
}

TEST_F(PowerMeterTest, TheReadyPulseStartsAFifthOfABeatBeforeABeat) {
  DuviPowerMeter& meter = LoadMeter();
  for (const auto& [ready, pulse] : {std::pair{4.0f, 4.8f}, {8.5f, 8.8f}, {12.9f, 13.8f}}) {
    BeatAt(ready);
    meter.EnergyReady("drum");
    meter.EnergyReady("kazoo");
    BeatAt(pulse - 0.01f);
    EXPECT_THAT(Fired(), IsEmpty()) << ready;
    BeatAt(pulse + 0.01f);
    EXPECT_THAT(Fired(), ElementsAre("be_ready")) << ready;
  }
}

TEST_F(PowerMeterTest, APendingPulseEndsWithTheStateOrTheMeter) {
  DuviPowerMeter& meter = LoadMeter();
  meter.SetEnergy(0.5f, "ready", "guitar");
  meter.SetEnergy(0.4f, "none", "guitar");
  BeatAt(2);
  meter.SetEnergy(0.5f, "ready", "guitar");
  mMeter.reset();
  BeatAt(4);
  EXPECT_THAT(Fired(), ElementsAre("be_filling"));
}

}  // namespace
