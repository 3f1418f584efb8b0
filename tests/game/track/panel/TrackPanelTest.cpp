#include <cmath>

#include "SongPanelTest.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/play/session/GamePanel.h"
#include "game/track/Track.h"

namespace {

using TrackPanelTest = SongPanelTest;

TEST(ScoreTrendTest, TheCurveWidensSmallLeadsAndTheTrendForgetsAfterTwentyFrames) {
  for (const auto& [lead, shown] :
       {std::pair{0, 0}, {5000, 7071}, {-5000, -7071}, {-10'000, -10'000}, {25'000, 25'000}}) {
    EXPECT_EQ(ApplyDeltaCurve(lead), shown);
  }
  ScoreTrend trend;
  EXPECT_EQ(trend.GetTrend(500, 0), 0);
  EXPECT_EQ(trend.GetTrend(700, 1), 190);
  for (int frame = 2; frame < 20; ++frame) trend.GetTrend(700, frame);
  EXPECT_EQ(trend.GetTrend(700, 20), 0);
}

TEST_F(TrackPanelTest, ArrangesTheTracksThatArePlayedAtTheirAverageSpeed) {
  Play({{kTrackDrum, kDifficultyExpert}, {kTrackGuitar, kDifficultyEasy}});
  EXPECT_EQ(GetTrackPanelDir()->Configuration()->Name(), "2_player_wide");
  EXPECT_EQ(Script("{{track_panel get_gem_track 1} name}").Str(), "drum");
  EXPECT_EQ(Script("{track_panel get_gem_track -1}").GetObj(), nullptr);
  EXPECT_TRUE(Shows("guitar") && !Shows("bass") && !Shows("vocals") && !Shows("crowd_meter/bass"));
  EXPECT_EQ(Script("{track_panel get_track drum}"), Script("{track_panel get_track_num 0}"));
  EXPECT_EQ(Script("{track_panel get_first_track}").GetObj(), GetTrackPanel()->GetTrack(1));
  EXPECT_EQ(Script("{track_panel get_track bass}").GetObj(), nullptr);

  Script(
      "{{track_panel loaded_dir} set view_time_easy 4} {{track_panel loaded_dir} set "
      "view_time_expert 2}");
  Script("{track_panel configure_tracks}");
  EXPECT_FLOAT_EQ(Part<GemTrackDir>("drum").TopSeconds(), 3);
  Script(
      "{modifier_mgr activate_modifier mod_doublespeed} {modifier_mgr activate_modifier "
      "mod_nohud}");
  Script("{track_panel reset}");
  EXPECT_FLOAT_EQ(Part<GemTrackDir>("guitar").TopSeconds(), 2);
  EXPECT_FALSE(GetTrackPanelDir()->HudShowing());

  Band().Leave();
  EXPECT_EQ(GetTrackPanelDir(), nullptr);
  EXPECT_EQ(Script("{track_panel get_first_track}").GetObj(), nullptr);
}

TEST_F(TrackPanelTest, ARestartEmptiesEveryMeter) {
  Play({{kTrackGuitar}}, "qp_solo");
  Band().RunToMs(20'000);
  PlayerOf(0).SetEnergy(1);
  PlayerOf(0).DeployDuviEnergyIfPossible();
  Wait(1);
  EXPECT_EQ(TextOf("guitar/streak_meter/multiplier.txt"), "8x");
  EXPECT_FALSE(Shows("star_meter_multiplier"));
  GetTrackPanelDir()->FadeDaziDuviNames(false);
  Wait(1);

  Script("{game_restart}");
  Wait(1);
  EXPECT_EQ(TextOf("scoreboard/score.txt"), "0");
  EXPECT_FALSE(Shows("scoreboard/star1") || Shows("guitar/streak_meter/multiplier.txt"));
  EXPECT_EQ(FrameOf("guitar/streak_meter/meter_wipe.mnm"), 0);
  EXPECT_EQ(FrameOf("guitar/star_power_meter/duvi_meter_fill.mnm"), 0);
  EXPECT_EQ(PropertyOf("this_duvi_name.lbl", "alpha").Float(), 1);
}

TEST_F(TrackPanelTest, ARestartDuringTheIntroShowsTheNameAgain) {
  Play({{kTrackGuitar}}, "qp_solo");
  Wait(1.5f);
  Script("{game_restart}");
  Wait(1.6f);
  EXPECT_TRUE(Shows("player_intro_01/card.grp"));
  Wait(1);
  EXPECT_FALSE(Shows("player_intro_01/card.grp"));
}

TEST_F(TrackPanelTest, ARestartBeforeTheHighwaysHaveComeBringsThemInOnce) {
  Play({{kTrackGuitar}, {kTrackBass}, {kTrackDrum}});
  Wait(0.2f);
  Script("{game_restart}");
  float furthest = 0;
  const auto fallsBack = [&] {
    const float frame = FrameOf("drum/entry.tnm");
    return frame < std::exchange(furthest, std::max(furthest, frame));
  };
  EXPECT_FALSE(Band().RunUntil(fallsBack, 2));
  EXPECT_EQ(furthest, 24);
}

TEST_F(TrackPanelTest, PulsesKeepTheBeatWhenTheyStartAgain) {
  Play({{kTrackDrum}, {kTrackVocals}});
  Wait(1.7f);
  Script("{game_restart}");
  for (const float ms : {1000.0f, 2700.0f}) {
    Band().RunToMs(ms);
    Part<GemTrackDir>("drum").ResetDrumFill();
  }
  Wait(2);
  for (const char* pulse : {"drum/fill_pulse.anim", "vocals/tube.anim"}) {
    EXPECT_NEAR(std::remainder(FrameOf(pulse) - TheTaskMgr->Beat() - 0.2f, 1), 0, 0.05f) << pulse;
  }
}

TEST_F(TrackPanelTest, AHintStaysUntilThePlayerDoesAsItSays) {
  Play({{kTrackDrum, kDifficultyEasy}, {kTrackVocals, kDifficultyEasy}});
  for (const int userNum : {0, 1}) Band()[userNum].SetIdle(true);
  Wait(1);
  auto& highway = Part<GemTrackDir>("drum");
  auto& lane = Part<VocalTrackDir>("vocals");
  highway.PopupHelp("kick", true);
  lane.PopupHelp("tambourine", true);
  Wait(0.5f);
  highway.SeeKick();
  lane.TambourineNote();
  Wait(0.5f);
  EXPECT_TRUE(Shows("popup_help_01/card.grp") && Shows("vocals/popup_help/card.grp"));
  // Withdrawing another hint does not make this one pop up again.
  highway.PopupHelp("fill", false);
  highway.PopupHelp("kick", true);
  EXPECT_FALSE(Part<RndAnimatable>("popup_help_01/card.anim").IsAnimating());
  highway.KickSwing();
  Wait(0.5f);
  EXPECT_FALSE(Shows("popup_help_01/card.grp"));

  // Nor does one stay that goes before any of it shows.
  highway.PopupHelp("kick", true);
  highway.PopupHelp("kick", false);
  Wait(0.5f);
  EXPECT_FALSE(Shows("popup_help_01/card.grp"));
}

TEST_F(TrackPanelTest, ARestartBringsBackAPlayerWhoHasFailed) {
  Play({{kTrackGuitar}, {kTrackDrum}});
  Band().RunToMs(1000);
  PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  Wait(2);
  EXPECT_TRUE(Shows("failed_feedback_02/card.grp"));
  Script("{game_restart}");
  Wait(1);
  EXPECT_FALSE(Shows("failed_feedback_02/card.grp") || PropertyOf("drum", "disabled").Bool());
  EXPECT_FALSE(Part<RndAnimatable>("crowd_meter/alarm.anim").IsAnimating());
}

TEST_F(TrackPanelTest, NoAlarmCallsForThoseWhoHaveLeft) {
  Play({{kTrackGuitar}, {kTrackDrum}, {kTrackBass}});
  Band().RunToMs(1000);
  const auto& alarm = Part<RndAnimatable>("crowd_meter/alarm.anim");
  PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  Wait(1);
  EXPECT_TRUE(alarm.IsAnimating());
  for (const int userNum : {1, 2}) PlayerOf(userNum).SetEnabledState(kPlayerDisconnected, userNum);
  Wait(1);
  EXPECT_FALSE(alarm.IsAnimating());
}

TEST_F(TrackPanelTest, EveryFailureShowsUntilThePlayerIsBack) {
  Play({{kTrackGuitar, kDifficultyEasy}, {kTrackDrum}});
  Band().RunToMs(1000);
  PlayerOf(0).SetEnergy(1);
  for (int failure = 1; failure <= 3; ++failure) {
    Part<GemTrackDir>("drum").SoloStart();
    PlayerOf(1).Crowd().SetDisplayValue(0.1f);
    Wait(0.3f);
    PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
    Wait(2);
    EXPECT_TRUE(Shows("failed_feedback_02/card.grp"));
    EXPECT_EQ(PropertyOf("failed_feedback_02/hint.lbl", "text_token").Sym(),
              Symbol(failure < 3 ? "hud_failed_hint" : "hud_failed_for_good"));
    Part<GemTrackDir>("drum").SetProperty("simulated_net", true);
    Part<GemTrackDir>("drum").FailedTask(false, failure);
    EXPECT_EQ(PropertyOf("failed_feedback_02/hint.lbl", "text_token").Sym(),
              Symbol(failure < 3 ? "hud_failed_hint_remote" : "hud_failed_for_good_remote"));
    Part<GemTrackDir>("drum").SetProperty("simulated_net", false);
    EXPECT_EQ(Shows("popup_help_01/card.grp"), failure < 3);
    EXPECT_GT(FrameOf("drum/warning_rails.anim"), 0);
    EXPECT_EQ(FrameOf("drum/solo_rails.anim"), 0);

    PlayerOf(1).SetEnabledState(kPlayerEnabled, 1);
    Wait(0.5f);
    EXPECT_FALSE(Shows("popup_help_01/card.grp"));
  }
}

TEST_F(TrackPanelTest, TheNameOfOneWhoIsSavedAtOnceDoesNotStay) {
  Play({{kTrackGuitar}, {kTrackDrum}});
  Band().RunToMs(4000);
  PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  Wait(1.2f);
  PlayerOf(1).SetEnabledState(kPlayerBeingSaved, 0);
  Wait(2);
  EXPECT_FALSE(Shows("player_intro_02/card.grp"));
}

TEST_F(TrackPanelTest, TheHintToSaveABandMateStaysForTheNextOne) {
  Play({{kTrackGuitar, kDifficultyEasy}, {kTrackDrum}, {kTrackBass}});
  Band().RunToMs(1000);
  PlayerOf(0).SetEnergy(1);
  for (const int userNum : {1, 2}) PlayerOf(userNum).SetEnabledState(kPlayerFailed, userNum);
  Wait(1);
  PlayerOf(1).SetEnabledState(kPlayerBeingSaved, 0);
  const auto flickers = [] {
    return !Shows("popup_help_01/card.grp") ||
           Part<RndAnimatable>("popup_help_01/card.anim").IsAnimating();
  };
  EXPECT_FALSE(Band().RunUntil(flickers, 1));
  PlayerOf(2).SetEnabledState(kPlayerDisconnected, 2);
  Wait(0.5f);
  EXPECT_FALSE(Shows("popup_help_01/card.grp"));
}

TEST_F(TrackPanelTest, ABeginnerWhoTakesAnExpertsPlaceIsGivenHints) {
  Play({{kTrackGuitar}, {kTrackDrum, kDifficultyEasy}});
  Band().RunToMs(1000);
  PlayerOf(0).SetEnabledState(kPlayerDisconnected, 0);
  Script("{game_restart}");
  Wait(1);
  PlayerOf(1).PopupHelp("kick", true);
  Wait(0.5f);
  EXPECT_TRUE(Shows("popup_help_01/card.grp"));
}

TEST_F(TrackPanelTest, WhoFailedInAnEarlierSongGetsATrackOnceBack) {
  Play({{kTrackGuitar}, {kTrackDrum}, {kTrackVocals}});
  for (const bool byCoda : {false, true}) {
    Script("{game_restart}");
    Wait(2);
    for (const int userNum : {1, 2}) {
      PlayerOf(userNum).LoadPersistentData({.rawCrowd = 0.5f, .failed = true});
    }
    Script("{track_panel start_song}");
    Wait(2);
    EXPECT_EQ(FrameOf("drum/entry.tnm"), 0);
    EXPECT_EQ(FrameOf("vocals/entry.anim"), 0);
    for (const int userNum : {1, 2}) {
      byCoda ? PlayerOf(userNum).EnterCoda()
             : PlayerOf(userNum).SetEnabledState(kPlayerBeingSaved, 0);
    }
    Wait(1);
    EXPECT_EQ(FrameOf("drum/entry.tnm"), 24);
    EXPECT_EQ(FrameOf("vocals/entry.anim"), 12);
  }
}

TEST_F(TrackPanelTest, TheTrackOfOneWhoLeftStaysDarkInTheCoda) {
  Play({{kTrackGuitar}, {kTrackBass}});
  Band().RunToMs(1000);
  PlayerOf(1).SetEnabledState(kPlayerDisconnected, 1);
  Wait(1);
  GetTrackPanelDir()->Coda();
  Wait(1);
  EXPECT_EQ(FrameOf("bass/failed_road.anim"), 8);
  EXPECT_EQ(FrameOf("bass/warning_rails.anim"), 8);
}

TEST_F(TrackPanelTest, NoCardComesForOneWhoLeavesOnceTheSongIsOver) {
  Play({{kTrackGuitar}, {kTrackDrum}});
  Band().RunToMs(1000);
  TheGamePanel->SetGameOver(false);
  PlayerOf(1).SetEnabledState(kPlayerDisconnected, 1);
  Wait(2);
  EXPECT_FALSE(Shows("failed_feedback_02/card.grp"));
}

TEST_F(TrackPanelTest, TheMultiplierGoesWhenTheSongIsLost) {
  Play({{kTrackGuitar}, {kTrackDrum}});
  Band().RunToMs(1000);
  PlayerOf(0).SetEnergy(1);
  PlayerOf(0).DeployDuviEnergyIfPossible();
  Wait(0.5f);
  EXPECT_TRUE(Shows("star_meter_multiplier"));
  TheGamePanel->SetGameOver(false);
  Wait(0.5f);
  EXPECT_FALSE(Shows("star_meter_multiplier"));
}

TEST_F(TrackPanelTest, ASceneThatLacksObjectsReportsEachOnceAndTheSongPlaysOn) {
  Play({{kTrackGuitar}, {kTrackDrum}});
  for (const char* name : {"Cam.cam", "intro.trig", "crowd_meter", "star_meter_multiplier",
                           "scoreboard", "ending_bonus/unison_start.trig"}) {
    delete &Part<Vtn::Object>(name);
  }
  for (int attempt = 0; attempt < 2; ++attempt) {
    Script("{game_restart}");
    Wait(1);
    Band().RunToMs(8000);
    GetTrackPanelDir()->UnisonStart();
  }
  EXPECT_GT(PlayerOf(0).GetScore(), 0);
  for (const char* name : {"Cam.cam", "intro.trig", "unison_start.trig"}) {
    EXPECT_EQ(mWarnings.Take(name), 1) << name;
  }
}

TEST_F(TrackPanelTest, ABattleShowsTheTargetAndLoadsNoLogoFromOutsideItsFolder) {
  Play({{kTrackGuitar}}, "qp_solo");
  Script("{track_panel set_dazi_target 1500 12000}");
  Wait(2);
  EXPECT_TRUE(Shows("applause_meter.grp") && !Shows("scoreboard/stars.grp"));
  EXPECT_EQ(TextOf("scoreboard/score_opponent.txt"), "12,000");
  EXPECT_EQ(PropertyOf("applause_meter", "winner").Int(), TrackPanel::kFirstSideWins);
  Look("hud_battle");

  // Trying to load either logo would be reported.
  GetTrackPanelDir()->SetupApplauseMeter({.target = 350,
                                          .logo = "x/../../../secret",
                                          .rivalLogo = "a/b",
                                          .hasRival = true,
                                          .winMetric = "stars"});
  EXPECT_EQ(TextOf("scoreboard/score_opponent.txt"), "3.50");
  EXPECT_EQ(PropertyOf("applause_meter", "max_diff").Int(), 350);
}

TEST_F(TrackPanelTest, ADuelShowsSoloResultsTogetherAndGlowsOnlyForALeadThatLasts) {
  Play({{kTrackGuitar}, {kTrackGuitar}}, "score_duel");
  TrackPanelDirBase& scene = *GetTrackPanelDir();
  scene.SoloEnd(&Part<GemTrackDir>("track_1"), 700, "okay_solo");
  EXPECT_EQ(TextOf("player_feedback_02/score.txt"), "0");
  scene.SoloEnd(&Part<GemTrackDir>("track_0"), 900, "great_solo");
  EXPECT_EQ(TextOf("player_feedback_01/score.txt"), "900");
  EXPECT_EQ(TextOf("player_feedback_02/score.txt"), "700");
  EXPECT_EQ(scene.GetIndivEndingBonus(&Part<GemTrackDir>("track_1")),
            &Part<EndingBonus>("ending_bonus_p02"));

  Wait(0.5f);
  Script("{track_panel set_score_diff -9000}");
  EXPECT_EQ(PropertyOf("head2head_meter", "winner").Int(), TrackPanel::kFirstSideWins);
  EXPECT_FALSE(
      Band().RunUntil([] { return PropertyOf("icon_01/halo.mat", "alpha").Float() > 0; }, 1));
}

TEST_F(TrackPanelTest, ADuelFadesTheFeedbackThatItLendsARemotePlayer) {
  Play({{kTrackGuitar}, {kTrackGuitar}}, "score_duel");
  TrackPanelDirBase& scene = *GetTrackPanelDir();
  Part<GemTrackDir>("track_1").SetPlayerFeedback(nullptr);
  scene.SetProperty("track_1_net", true);
  scene.ConfigureTracks();
  EXPECT_EQ(PropertyOf("player_feedback_01/environ.env", "fade_max").Float(), 1);
  EXPECT_EQ(PropertyOf("player_feedback_02/environ.env", "fade_max").Float(), 0.4f);

  Script("{track_panel start_song}");
  Wait(2);
  Part<GemTrackDir>("track_0").SoloStart();
  Part<GemTrackDir>("track_1").SoloStart();
  const Picture picture = Look("faded_feedback");
  const auto white = IsColor(255, 255, 255, 24);
  EXPECT_GT(picture.Share(white, {0.45f, 0.42f, 0.05f, 0.16f}), 0.01f);
  EXPECT_EQ(picture.Share(white, {0.89f, 0.42f, 0.05f, 0.16f}), 0);
}

TEST_F(TrackPanelTest, AUnisonThatEndsAsItStartsLeavesNoBanner) {
  Play({{kTrackGuitar}, {kTrackDrum}});
  GetTrackPanelDir()->UnisonStart();
  GetTrackPanelDir()->UnisonEnd();
  Wait(1);
  EXPECT_FALSE(Shows("ending_bonus/banner.grp"));
}

TEST_F(TrackPanelTest, TweakingTheCameraWorksOnACopyOfTheLayout) {
  Play({{kTrackGuitar}}, "qp_solo");
  Script("{track_panel toggle_cam_tweaking}");
  Wait(0.5f);
  EXPECT_EQ(GetTrackPanelDir()->Configuration()->Name(), "temp_config");
  Script("{track_panel toggle_cam_tweaking}");
  EXPECT_EQ(GetTrackPanelDir()->Configuration()->Name(), "1_player_wide");
  EXPECT_EQ(GetTrackPanelDir()->FindObject("temp_config"), nullptr);
}

}  // namespace
