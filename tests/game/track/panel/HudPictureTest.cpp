// Songs as a player sees them. Each test leaves its pictures in the folder "shots".

#include "SongPanelTest.h"
#include "engine/math/SongTime.h"
#include "engine/system/Locale.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"

namespace {

using HudPictureTest = SongPanelTest;

/// The share of a row of pixels that is lit, between two places in a window of 1280 by 720.
float LitShare(const Picture& picture, float left, float right, float y) {
  const auto isLit = [](Picture::Color color) {
    return std::max({color.red, color.green, color.blue}) > 170;
  };
  return picture.Share(testing::Truly(isLit),
                       {left / 1280, y / 720, (right - left) / 1280, 0.002f});
}

TEST_F(HudPictureTest, AGuitaristsMetersShowTheirRealValues) {
  Play({{kTrackGuitar}}, "qp_solo");
  Band().RunToMs(22'000);
  Player& player = PlayerOf(0);
  for (const auto& [energy, crowd] : {std::pair{0.3f, 0.8f}, {0.9f, 0.4f}}) {
    player.SetEnergy(energy);
    player.Crowd().SetDisplayValue(crowd);
    const Picture picture = Look("hud_guitar");
    EXPECT_NEAR(LitShare(picture, 359, 921, 605), player.GetEnergy(), 0.04f);
    // A fifth of the crowd's bar is notches.
    EXPECT_NEAR(LitShare(picture, 38, 262, 78), 0.8f * player.Crowd().GetDisplayValue(), 0.06f);
  }
  EXPECT_EQ(TextOf("scoreboard/score.txt"), LocalizeSeparatedInt(player.GetScore()));
  EXPECT_EQ(TextOf("guitar/streak_meter/multiplier.txt"), "4x");
  const float stars = player.GetNumStarsFloat(true);
  const int full = static_cast<int>(stars);
  EXPECT_NEAR(FrameOf(MakeString("scoreboard/star%d/sweep.mnm", full)), stars - full, 0.05f);
  EXPECT_FALSE(Shows(MakeString("scoreboard/star%d", full + 1)));
}

TEST_F(HudPictureTest, AGuitaristsEffectsShowBesideTheHighway) {
  Play({{kTrackGuitar}}, "qp_solo");
  Band().RunToMs(3000);
  Part<GemTrackDir>("guitar").OnUpdateFx(2);
  const Picture picture = Look("hud_effects");
  EXPECT_GT(picture.Share(IsColor(255, 197, 61, 24), {0.26f, 0.405f, 0.06f, 0.035f}), 0.1f);
}

TEST_F(HudPictureTest, ABeginnerIsToldOfEnergyUntilItIsDeployed) {
  Play({{kTrackGuitar, kDifficultyEasy}}, "qp_solo");
  Band().RunToMs(3000);
  PlayerOf(0).SetEnergy(0.5f);
  Wait(1);
  EXPECT_GT(LitShare(Look("hud_hint"), 730, 886, 678), 0.1f);
  PlayerOf(0).DeployDuviEnergyIfPossible();
  Wait(1);
  EXPECT_FALSE(Shows("popup_help_01/card.grp"));
}

TEST_F(HudPictureTest, TheHintOfEnergyGoesWithTheLastNote) {
  Play({{kTrackGuitar, kDifficultyEasy}}, "qp_solo");
  const float endMs = TheSongDB->GetSongDurationMs();
  Band().RunToMs(endMs - 8000);
  PlayerOf(0).SetEnergy(0.5f);
  Wait(1);
  EXPECT_TRUE(Shows("popup_help_01/card.grp"));
  Band().RunToMs(endMs - 1000);
  EXPECT_FALSE(Shows("popup_help_01/card.grp"));
}

TEST_F(HudPictureTest, ADrummersDialEmptiesAtAMiss) {
  Play({{kTrackDrum}}, "qp_solo");
  Band().RunToMs(22'000);
  const Picture streak = Look("hud_drums");
  Band()[0].SetIdle(true);
  Wait(1);
  const Picture missed = Look("hud_drums_missed");
  EXPECT_GT(LitShare(streak, 596, 684, 660), 0.2f);
  EXPECT_EQ(LitShare(missed, 596, 684, 660), 0);
}

TEST_F(HudPictureTest, ASingersScoreIsAtTheTop) {
  Play({{kTrackVocals}}, "qp_solo");
  Band().RunToMs(22'000);
  EXPECT_GT(LitShare(Look("hud_vocals"), 1040, 1230, 58), 0.1f);
  EXPECT_EQ(TextOf("scoreboard/score.txt"), LocalizeSeparatedInt(PlayerOf(0).GetScore()));
}

TEST_F(HudPictureTest, ABandSharesItsMultiplierAndCanLoseAPlayer) {
  Play({{kTrackGuitar}, {kTrackDrum}, {kTrackBass}, {kTrackVocals}});
  ASSERT_TRUE(Band().RunUntil([] { return Shows("ending_bonus/banner.grp"); }, 60));
  Wait(1);
  PlayerOf(0).SetEnergy(1);
  PlayerOf(0).DeployDuviEnergyIfPossible();
  Look("hud_band");
  EXPECT_TRUE(Shows("star_meter_multiplier"));
  EXPECT_EQ(TextOf("star_meter_multiplier/multiplier.txt"),
            MakeString("%dx", TheGame->GetDuvi(0)->EnergyMultiplier()));
  EXPECT_EQ(FrameOf("scoreboard_to_top.tnm"), 0);

  PlayerOf(2).SetEnabledState(kPlayerFailed, 2);
  Wait(1);
  Look("hud_band_failed");
  EXPECT_TRUE(Shows("failed_feedback_03/card.grp"));
}

TEST_F(HudPictureTest, ASoloAndTheCodaAreCountedAndPaid) {
  Play({{kTrackGuitar}, {kTrackBass}}, "qp_coop", "ironweather");
  ASSERT_TRUE(Band().RunUntil([] { return Shows("player_feedback_01/card.grp"); }, 300));
  Wait(4);
  Look("hud_solo");
  EXPECT_NE(TextOf("player_feedback_01/solo_percent.txt"), "0%");

  Band().RunToMs(TickToMs(TheSongDB->GetCodaStartTick()) - 1000);
  PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  ASSERT_TRUE(Band().RunUntil([] { return PlayerOf(0).InCoda(); }, 2));
  Wait(1);
  Band()[0].Swing(2);
  Look("hud_coda");
  const int bonus = TheGame->GetMainPerformer()->CodaScore();
  EXPECT_GT(bonus, 0);
  EXPECT_TRUE(Shows("ending_bonus/guitar.lbl") && Shows("ending_bonus/bass.lbl"));
  EXPECT_EQ(TextOf("ending_bonus/score.txt"), LocalizeSeparatedInt(bonus));
  Band().Finish();
  EXPECT_EQ(PropertyOf("ending_bonus/title.lbl", "text_token").Sym(), Symbol("hud_coda_won"));
}

TEST_F(HudPictureTest, EnergyDeployedInASoloLeavesTheRoadToBeSeen) {
  Play({{kTrackGuitar, kDifficultyEasy}});
  ASSERT_TRUE(Band().RunUntil([] { return Shows("player_feedback_01/card.grp"); }, 300));
  Wait(2);
  Look("hud_solo_before_energy");
  PlayerOf(0).SetEnergy(1);
  Band()[0].Pad().Tap(kPadSelect);
  Wait(0.15f);
  const Picture picture = DrawnScreenshot("hud_solo_energy");
  EXPECT_LT(picture.Share(IsColor(255, 255, 255, 40), {0.3f, 0.3f, 0.4f, 0.4f}), 0.1f);
}

TEST_F(HudPictureTest, ADuelsMeterLeansAwayFromTheLeader) {
  Play({{kTrackGuitar, kDifficultyEasy}, {kTrackGuitar}}, "score_duel");
  Band().RunToMs(22'000);
  Look("hud_duel");
  EXPECT_EQ(TextOf("scoreboard_p01/score.txt"), LocalizeSeparatedInt(PlayerOf(0).GetScore()));
  EXPECT_EQ(TextOf("scoreboard_p02/score.txt"), LocalizeSeparatedInt(PlayerOf(1).GetScore()));
  EXPECT_LT(FrameOf("head2head_meter/share.grp"), 0.45f);
  EXPECT_EQ(PropertyOf("icon_01/halo.mat", "alpha").Float(), 0);
  EXPECT_GT(PropertyOf("icon_02/halo.mat", "alpha").Float(), 0.9f);
}

TEST_F(HudPictureTest, TwoSingersHaveALaneEach) {
  Play({{kTrackVocals}, {kTrackVocals}}, "score_duel");
  Band().RunToMs(18'000);
  Look("hud_vocal_duel");
  EXPECT_TRUE(PropertyOf("track_0", "is_top").Bool());
  EXPECT_FALSE(PropertyOf("track_1", "is_top").Bool());
  EXPECT_EQ(TextOf("scoreboard_p02/score.txt"), LocalizeSeparatedInt(PlayerOf(1).GetScore()));
}

}  // namespace
