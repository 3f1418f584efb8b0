#include <cmath>

#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/system/data/DataFile.h"
#include "engine/world/venue/WorldDir.h"
#include "game/play/SmallSongTest.h"

namespace {

class FailingTest : public SmallSongTest {
 protected:
  /// The bassist does nothing, beside a guitarist who has energy to spare.
  void FailTheBassist() {
    for (const int beat : {4, 10, 16}) Phrase(mGuitar, beat);
    Run(mGuitar, 20, 100);
    Run(mBass, 4, 116);
    Begin({{kTrackGuitar}, {kTrackBass}}, 124);
    Band()[1].SetIdle(true);
    ASSERT_TRUE(Band().RunUntil([] { return PlayerOf(1).GetEnabledState() == kPlayerFailed; }));
  }
};

TEST_F(FailingTest, DeployingSavesAFailedBandMateInsteadOfRaisingTheMultiplier) {
  FailTheBassist();
  const float failedMs = PlayerOf(1).PollMs();
  // From 0.77, each miss leaves 0.985 of the raw rating, and the 29th takes it below 0.5.
  EXPECT_NEAR(failedMs, Ms(4 + 28), Ms(0.5f));

  Band()[1].SetIdle(false);
  Deploy(0);
  Band().RunToMs(failedMs + 2900);
  EXPECT_EQ(PlayerOf(1).GetEnabledState(), kPlayerBeingSaved);
  EXPECT_EQ(PlayerOf(1).GetScore(), 0);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.25f);
  EXPECT_EQ(PlayerOf(0).GetStats().mSavedCount, 1);
  EXPECT_FALSE(PlayerOf(0).IsDeployingDuviEnergy());

  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  EXPECT_EQ(PlayerOf(1).GetTotalHits(), 116 - 29 - 6);
  EXPECT_EQ(PlayerOf(1).GetEnabledStateAt(failedMs + 1000), kPlayerFailed);
}

TEST_F(FailingTest, AFailedPlayerHitsNothingEvenAfterAPause) {
  FailTheBassist();
  Band()[1].SetIdle(false);
  Script("{game set_paused TRUE}");
  RunSeconds(1);
  Script("{game set_paused FALSE}");
  Band().RunToMs(PlayerOf(1).PollMs() + 2000);
  EXPECT_EQ(PlayerOf(1).GetEnabledState(), kPlayerFailed);
  EXPECT_EQ(PlayerOf(1).GetTotalHits(), 0);
}

TEST_F(FailingTest, WhoeverSavesAPlayerTooLateGetsTheirEnergyBack) {
  FailTheBassist();
  PlayerOf(1).SetTypeDef(
      DataReadString("player (send_already_saved ($saver) {set $refunded $saver})"));
  Script("{set $refunded -1}");
  PlayerOf(0).Handle(Message("remote_deploy", 1), true);
  EXPECT_EQ(PlayerOf(1).GetEnabledState(), kPlayerBeingSaved);
  EXPECT_EQ(Script("$refunded").Int(), -1);
  PlayerOf(0).Handle(Message("remote_deploy", 1), true);
  EXPECT_EQ(Script("$refunded").Int(), 0);
}

TEST_F(FailingTest, ASaveThatWasNotNeededDoesNotCount) {
  FailTheBassist();
  Deploy(0);
  Band().RunToMs(PlayerOf(0).PollMs() + 100);
  EXPECT_EQ(PlayerOf(0).GetStats().mSavedCount, 1);
  PlayerOf(0).Handle(Message("remote_already_saved", 0), true);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.75f);
  EXPECT_EQ(PlayerOf(0).GetStats().mSavedCount, 0);
}

TEST_F(FailingTest, AGemThatWentByJustBeforeTheRescueIsNotMissed) {
  constexpr int kMissed = 29;
  FailTheBassist();
  const float gemMs = Ms(std::ceil(PlayerOf(1).PollMs() / Ms(1)));
  Band().RunToMs(gemMs + 50);
  PlayerOf(1).SetEnabledState(kPlayerEnabled, 0);
  Band()[1].SetIdle(false);
  Band().RunToMs(gemMs + Ms(10.5f));
  EXPECT_FLOAT_EQ(PlayerOf(1).GetNotesHitFraction(), 10.0f / (10 + kMissed));
}

TEST_F(FailingTest, NeitherAPauseNorARestartJudgesTheNoteThatWasHeld) {
  Run(mGuitar, 4, 40);
  for (const int beat : {46, 62}) mGuitar.Gem(Tick(beat), {0}, Tick(12));
  Begin({{kTrackGuitar}}, 76);
  const auto interrupt = [&](float beat, const char* script) {
    RunToBeat(beat);
    PlayerOf(0).Crowd().SetRawValue(0.5f);
    while (!PlayerOf(0).Crowd().IsBelowLoseLevel()) {
      PlayerOf(0).Crowd().SetRawValue(PlayerOf(0).GetRawCrowdRating() - 0.001f);
    }
    Script(script);
    RunSeconds(1);
    EXPECT_FALSE(TheGamePanel->IsGameOver()) << script;
  };
  interrupt(47, "{game set_paused TRUE} {game set_paused FALSE}");
  interrupt(63, "{game_restart}");
}

TEST_F(FailingTest, AMemberWhoIsNotSavedDragsTheBandDown) {
  FailTheBassist();
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameLost);
  EXPECT_TRUE(PlayerOf(0).HasLost());
  EXPECT_LT(PlayerOf(0).GetPercentComplete(), 100);
}

TEST_F(FailingTest, TheThirdFailureIsForGood) {
  FailTheBassist();
  for (int failure = 1; failure <= 3; ++failure) {
    EXPECT_EQ(PlayerOf(1).Saveable(), failure < 3);
    PlayerOf(1).SetEnabledState(kPlayerEnabled, 1);
    PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  }
}

TEST_F(FailingTest, TheVenueHearsOfAPlayerWhoFailsButNotOfOneWhoseConsoleLeft) {
  Run(mGuitar, 4, 8);
  Run(mBass, 4, 8);
  Begin({{kTrackGuitar}, {kTrackBass}}, 16);
  RunToBeat(2);
  WorldDir venue;
  venue.SetTypeDef(DataReadString("venue (player_failed ($part) {set $failed_part $part})"));
  venue.SyncObjects();

  PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  PlayerOf(0).SetEnabledState(kPlayerDisconnected, 0);
  EXPECT_EQ(Script("$failed_part").Sym(), "bass");
}

TEST_F(FailingTest, WhoeverHasLeftIsNotMournedAgainInTheNextTry) {
  Run(mGuitar, 4, 8);
  Run(mBass, 4, 8);
  Begin({{kTrackGuitar}, {kTrackBass}}, 16);
  RunToBeat(6);
  auto* sound = TheSynth->Find<Sequence>("bass_died.cue");
  PlayerOf(1).Handle(Message("remote_player_left", 1), true);
  const auto isMourned = [&] { return !sound->Instances().empty(); };
  EXPECT_TRUE(isMourned());
  EXPECT_EQ(PlayerOf(1).GetCurrentStreak(), 0);
  RunSeconds(2);
  Script("{game_restart}");
  EXPECT_FALSE(Band().RunUntil(isMourned, 2));
  EXPECT_EQ(PlayerOf(1).GetEnabledState(), kPlayerDisconnected);
}

TEST_F(FailingTest, WhatAPeerSaysCannotChangeALocalPlayerOrReachOutOfRange) {
  Phrase(mGuitar, 4);
  Begin({{kTrackGuitar}}, 12);
  RunToBeat(5.5f);
  const float crowd = PlayerOf(0).GetRawCrowdRating();
  Script(R"(
    {player0 remote_update_score 999} {player0 remote_streak 99} {player0 remote_update_crowd 0}
    {player0 remote_enabled_state 7 0 0} {player0 remote_enabled_state 2 0 3}
    {player0 remote_fill_hit 9 1 0} {player0 remote_coda_hit 500 -2} {player0 remote_guitar_fx 77}
    {player0 remote_hit_last_unison_gem 100000 2} {player0 remote_hit_last_unison_gem 0 40}
    {player0 remote_fail_unison_phrase -5 2} {net_gameplay_delegator incoming_msg kOpEnergy 0 256})");
  PlayerOf(0).SetStats({.mHitCount = 50}, 999);

  EXPECT_EQ(PlayerOf(0).GetScore(), 2 * kHead);
  EXPECT_EQ(PlayerOf(0).GetCurrentStreak(), 2);
  EXPECT_EQ(PlayerOf(0).GetTotalHits(), 2);
  EXPECT_EQ(PlayerOf(0).GetRawCrowdRating(), crowd);
  EXPECT_EQ(PlayerOf(0).GetEnabledState(), kPlayerEnabled);
  EXPECT_EQ(PlayerOf(0).GetCodaPoints(), 0);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0);
}

}  // namespace
