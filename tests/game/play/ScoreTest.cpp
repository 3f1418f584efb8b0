#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/system/data/DataFile.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/play/SmallSongTest.h"
#include "game/track/panel/TrackPanel.h"

namespace {

using ScoreTest = SmallSongTest;

TEST_F(ScoreTest, EveryTenthGemRaisesTheMultiplierToFourOrOnBassToSix) {
  for (ChartTrack* track : {&mGuitar, &mBass, &mDrums}) Run(*track, 4, 55);
  mBass.Note(Tick(4), kSoloNote, Tick(10));  // Pays nothing on bass.
  Begin({{kTrackGuitar}, {kTrackBass}, {kTrackDrum}}, 62);
  Band()[2].Skip([](int gem) { return gem == 14; });
  Band().Finish();

  EXPECT_EQ(PlayerOf(0).GetScore(), kHead * (9 + 10 * 2 + 10 * 3 + 26 * 4));
  EXPECT_EQ(PlayerOf(1).GetScore(), kHead * (9 + 10 * (2 + 3 + 4 + 5) + 6 * 6));
  EXPECT_EQ(PlayerOf(2).GetScore(), kHead * ((9 + 5 * 2) + (9 + 10 * 2 + 10 * 3 + 11 * 4)));
  EXPECT_EQ(PlayerOf(2).GetLongestStreak(), 40);
  EXPECT_FLOAT_EQ(PlayerOf(2).GetStats().mNotesHitFraction, 54.0f / 55);
  for (const int user : {0, 1}) {
    EXPECT_EQ(PlayerOf(user).GetBaseMaxPoints(), 55 * kHead);
    EXPECT_EQ(PlayerOf(user).GetBaseMaxStreakPoints(), PlayerOf(user).GetScore());
    EXPECT_EQ(PlayerOf(user).GetBaseBonusPoints(), 0);
  }
  EXPECT_EQ(TheGame->GetMainPerformer()->GetScore(), kHead * (163 + 185 + 122));
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
}

TEST_F(ScoreTest, AStrumOnNothingEndsTheStreakExceptAfterTheLastGem) {
  Run(mGuitar, 4, 4);
  Run(mGuitar, 12, 4);
  Begin({{kTrackGuitar}}, 20);
  RunToBeat(9);
  PlayerOf(0).SetTypeDef(DataReadString("player (send_streak {set $sent {$this current_streak}})"));
  Script("{set $sent -1}");
  Band()[0].Swing(0);
  RunToBeat(10);
  EXPECT_EQ(Script("$sent"), 0) << "Others have to hear of it before the next gem";
  RunToBeat(17);
  EXPECT_EQ(PlayerOf(0).GetCurrentStreak(), 4);
  Band()[0].Swing(0);
  RunToBeat(18);
  EXPECT_EQ(PlayerOf(0).GetCurrentStreak(), 4);
  EXPECT_EQ(PlayerOf(0).GetScore(), 8 * kHead);
}

TEST_F(ScoreTest, WithoutCalibrationAPressMayBeAsLateForThePictureAsEarly) {
  for (ChartTrack* track : {&mGuitar, &mDrums}) track->Gem(Tick(4), {1}).Gem(Tick(6), {1});
  Begin({{kTrackGuitar}, {kTrackDrum}}, 10);
  for (const int user : {0, 1}) Band()[user].SetIdle(true);
  for (const float ms : {Ms(4) - 75, Ms(6) + 75}) {
    Band().RunToMs(ms);
    for (const int user : {0, 1}) Band()[user].Swing(1);
  }
  Band().Finish();
  for (const int user : {0, 1}) EXPECT_EQ(PlayerOf(user).GetScore(), 2 * kHead) << user;
}

TEST_F(ScoreTest, InASlowedSongALagIsLessOfTheSong) {
  constexpr float kLagMs = 320;
  mGuitar.Gem(Tick(8), {1});
  Begin({{kTrackGuitar}}, 14);
  Band()[0].SetIdle(true);
  Script("{profile_mgr set_excess_video_lag 320}");
  RunToBeat(1);
  Script("{beatmatch set_music_speed 0.5}");
  Band().RunToMs(Ms(8) + kLagMs / 2);
  Band()[0].Swing(1);
  RunToBeat(10);
  EXPECT_EQ(PlayerOf(0).GetTotalHits(), 1);
}

TEST_F(ScoreTest, ASustainEarnsByTheTimeThatItIsHeld) {
  mGuitar.Gem(Tick(4), {0, 1}, Tick(4)).Gem(Tick(12), {2}, Tick(4));
  Begin({{kTrackGuitar}}, 20);
  RunToBeat(10);
  // The score is a sum of each frame's share, cut to a whole number.
  EXPECT_NEAR(PlayerOf(0).GetScore(), 2 * (kHead + 4 * 12), 1);
  RunToBeat(14);
  Band()[0].Pad().Release(kPadYellow);
  Band().Finish();
  EXPECT_NEAR(PlayerOf(0).GetScore(), 2 * (kHead + 4 * 12) + kHead + 2 * 12, 1);
}

TEST_F(ScoreTest, TwoPhrasesOfEnergyDoubleTheScoreForSixteenBeats) {
  Phrase(mGuitar, 4);
  Phrase(mGuitar, 12);
  mGuitar.Gem(Tick(20), {0}).Gem(Tick(32), {0}).Gem(Tick(34), {0});
  Begin({{kTrackGuitar}}, 36);
  const Player& player = PlayerOf(0);

  RunToBeat(9);
  Deploy(0);
  RunToBeat(10);
  EXPECT_EQ(player.GetEnergy(), 0.25f);
  EXPECT_FALSE(player.IsDeployingDuviEnergy());
  EXPECT_TRUE(player.GetStats().mFailedDeploy);

  RunToBeat(17);
  Deploy(0);
  RunToBeat(25);
  EXPECT_NEAR(player.GetEnergy(), 0.25f, 0.005f);
  Band().Finish();
  EXPECT_EQ(player.GetScore(), kHead * (8 + 1 * 2 + 2 * 2 + 2));
  EXPECT_EQ(player.GetEnergy(), 0);
}

TEST_F(ScoreTest, TheEnergyOfANotesOwnTimeCountsWhereverTheFramesFall) {
  constexpr int kNearTicks = 2;
  std::vector<int> ends;  // Of the energy, a quarter of a frame later each time.
  for (int i = 0; i < 4; ++i) ends.push_back(Tick(8 + 4 * i) + 4 * i);
  for (const int end : ends) {
    mGuitar.Gem(end - kNearTicks, {1});
    mBass.Gem(end + kNearTicks, {1});
  }
  Begin({{kTrackGuitar}, {kTrackBass}}, 26);
  Player& player = PlayerOf(0);
  for (const int end : ends) {
    Band().RunToMs(TickToMs(end) - Ms(1));
    player.SetEnergy(static_cast<float>(end - MsToTickI(player.PollMs())) / Tick(32));
    Script("{player0 force_deploy}");
  }
  Band().Finish();
  EXPECT_EQ(player.GetScore(), 4 * 2 * kHead);
  EXPECT_EQ(PlayerOf(1).GetScore(), 4 * kHead);
}

TEST_F(ScoreTest, ANoteJustBeforeTwoPlayersRunOutTogetherIsPaidByTheEnergyOfBoth) {
  const int end = Tick(8);
  for (ChartTrack* track : {&mGuitar, &mBass}) track->Gem(end - 2, {1});
  Begin({{kTrackGuitar}, {kTrackBass}}, 14);
  RunToBeat(6);
  for (const int user : {0, 1}) {
    Player& player = PlayerOf(user);
    player.SetEnergy(static_cast<float>(end - MsToTickI(player.PollMs())) / Tick(32));
    Script(MakeString("{player%d force_deploy}", user));
  }
  Band().Finish();
  for (const int user : {0, 1}) EXPECT_EQ(PlayerOf(user).GetScore(), 4 * kHead) << user;
}

TEST_F(ScoreTest, OnASlowScreenAMissBeforeAPhraseCostsNothingOfIt) {
  constexpr float kLagMs = 150;
  mGuitar.Gem(Tick(4), {1});
  mGuitar.Gem(Tick(11.8f), {1});
  Phrase(mGuitar, 12);
  Phrase(mGuitar, 24);
  Begin({{kTrackGuitar}}, 32);
  Script("{profile_mgr set_excess_video_lag 150}");
  Band()[0].Skip([](int gem) { return gem == 1; });
  RunToBeat(18);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.25f) << "after a gem that went by";
  Band().RunToMs(Ms(24) - 300 + kLagMs);
  Band()[0].Swing(0);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.5f) << "after a stray strum";
}

TEST_F(ScoreTest, WhammyEarnsEnergyOnlyInAPhrase) {
  mGuitar.Gem(Tick(4), {0}, Tick(4)).Gem(Tick(12), {1}, Tick(8));
  mGuitar.Note(Tick(12), kEnergyNote, Tick(8));
  Begin({{kTrackGuitar}}, 24);
  const auto whammyTo = [&](float beat) {
    for (int frame = 0; PlayerOf(0).PollMs() < Ms(beat); ++frame) {
      Band()[0].Pad().SetAxis(kAxisRX, frame / 8 % 2 ? 1 : -1);
      Band().RunFrame();
    }
  };
  whammyTo(11);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0);
  whammyTo(22);
  EXPECT_NEAR(PlayerOf(0).GetEnergy(), 0.25f + 8 * 0.03f, 0.015f);
}

TEST_F(ScoreTest, ASoloPaysForEachOfItsGemsByTheShareThatWasHit) {
  mGuitar.Note(Tick(2), kSoloNote, Tick(1));  // Holds no gem.
  for (const int beat : {4, 12}) {
    Run(mGuitar, beat, 5);
    mGuitar.Note(Tick(beat), kSoloNote, Tick(5));
  }
  Begin({{kTrackGuitar}}, 20);
  Band()[0].Skip([](int gem) { return gem == 7; });
  RunToBeat(10);
  EXPECT_EQ(PlayerOf(0).GetScore(), 5 * kHead + 5 * 100);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), 9 * kHead + 5 * 100 + 5 * 20);
  EXPECT_EQ(PlayerOf(0).GetStats().mBestSolo, 100);
  EXPECT_EQ(PlayerOf(0).GetBaseBonusPoints(), 10 * 100);
}

TEST_F(ScoreTest, ASoloThatBeginsWhereAnotherEndsPaysToo) {
  for (const int beat : {4, 8}) {
    Run(mGuitar, beat, 4);
    mGuitar.Note(Tick(beat), kSoloNote, Tick(4));
  }
  Begin({{kTrackGuitar}}, 14);
  Band()[0].Skip([](int gem) { return gem == 5; });
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), 7 * kHead + 4 * 100 + 4 * 10);
}

TEST_F(ScoreTest, ASoloKeepsItsRailsWhenTheFillBeforeItIsOver) {
  Phrase(mDrums, 4);
  Phrase(mDrums, 8);
  mDrums.Fill(Tick(20), Tick(4)).Gem(Tick(24), {4});
  Run(mDrums, 25, 12);
  mDrums.Note(Tick(24.5f), kSoloNote, Tick(11));
  Begin({{kTrackDrum}}, 42);
  RunToBeat(21);
  Band()[0].Swing(2);
  Band()[0].Skip([](int gem) { return gem == 8 || gem == 12; });
  RunToBeat(30.5f);
  const auto* rails = Script("{track_panel loaded_dir}")
                          .Obj<ObjectDir>()
                          ->Find<RndAnimatable>("drum/solo_rails.anim");
  EXPECT_GT(rails->Frame(), 0);
}

TEST_F(ScoreTest, ADrummerDeploysByFinishingAFillThatOnlyEnergyOpens) {
  Phrase(mDrums, 4);
  Run(mDrums, 8, 3);
  mDrums.Fill(Tick(8), Tick(3));
  Phrase(mDrums, 12);
  mDrums.Fill(Tick(24), Tick(4)).Gem(Tick(25), {1}).Gem(Tick(28), {4}).Gem(Tick(30), {1});
  Begin({{kTrackDrum}}, 34);
  RunToBeat(23);
  EXPECT_EQ(PlayerOf(0).GetScore(), kHead * (9 + 2 * 2));

  Band()[0].SetIdle(true);
  for (const float beat : {24.5f, 25.5f, 26.5f, 27.0f}) {
    RunToBeat(beat);
    Band()[0].Swing(2);
  }
  RunToBeat(27.88f);
  Band()[0].Swing(4);
  RunToBeat(27.94f);
  Band()[0].Swing(2);
  RunToBeat(29);
  Band()[0].SetIdle(false);
  EXPECT_TRUE(TheGame->GetAudio()->IsSucceeding(PlayerOf(0).GetTrackNum(), 4));
  RunToBeat(32);
  EXPECT_TRUE(PlayerOf(0).IsDeployingDuviEnergy());
  EXPECT_EQ(PlayerOf(0).GetCurrentStreak(), 12);
  EXPECT_EQ(PlayerOf(0).GetScore(), kHead * (9 + 2 * 2 + 2 * 2));
}

TEST_F(ScoreTest, AFastRunOfCrashesAfterAFillThatWasLeftOutKeepsItsStreak) {
  Phrase(mDrums, 4);
  Phrase(mDrums, 8);
  mDrums.Fill(Tick(20), Tick(4));
  for (const float beat : {24.0f, 24.18f, 24.36f, 25.0f}) mDrums.Gem(Tick(beat), {4}, 20);
  Begin({{kTrackDrum}}, 30);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetCurrentStreak(), 11);
}

TEST_F(ScoreTest, AUnisonPaysTwiceOnlyWhenAllCompleteIt) {
  for (ChartTrack* track : {&mGuitar, &mBass}) {
    Phrase(*track, 4);
    Phrase(*track, 12);
  }
  Begin({{kTrackGuitar}, {kTrackBass}}, 24);
  Band()[1].Skip([](int gem) { return gem == 5; });
  RunToBeat(10);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.5f);
  EXPECT_EQ(PlayerOf(1).GetEnergy(), 0.5f);
  RunToBeat(18);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.75f);
  EXPECT_EQ(PlayerOf(1).GetEnergy(), 0.5f);

  Deploy(0);
  Deploy(1);
  RunToBeat(19);
  EXPECT_EQ(TheGame->GetDuvi(0)->EnergyMultiplier(), 4);
}

TEST_F(ScoreTest, APartThatRestsInAnEnergyPhraseLeavesTheOthersTheirUnison) {
  Phrase(mGuitar, 4);
  Phrase(mBass, 4);
  mDrums.Note(Tick(4), kEnergyNote, Tick(3.5f)).Gem(Tick(10), {1});
  Begin({{kTrackGuitar}, {kTrackBass}, {kTrackDrum}}, 14);
  RunToBeat(9);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.5f);
  EXPECT_EQ(PlayerOf(1).GetEnergy(), 0.5f);
}

TEST_F(ScoreTest, EachUnisonOpensItsBanner) {
  for (ChartTrack* track : {&mGuitar, &mBass}) {
    for (const int beat : {4, 8, 14, 20}) Phrase(*track, beat);
  }
  Begin({{kTrackGuitar}, {kTrackBass}}, 28);
  GetTrackPanelDir()->GetEndingBonus()->SetTypeDef(DataReadString(
      "banner (show_unison_start {++ $opened}) (show_unison_end) (show_unison_succeed)"));
  Script("{set $opened 0}");
  RunToBeat(12);
  EXPECT_EQ(Script("$opened").Int(), 2) << "with no gem between";
  RunToBeat(15.5f);
  PlayerOf(1).SetEnabledState(kPlayerFailed, 1);
  RunToBeat(19);
  PlayerOf(1).SetEnabledState(kPlayerEnabled, 1);
  RunToBeat(22);
  EXPECT_EQ(Script("$opened").Int(), 4) << "after a member dropped out";
}

TEST_F(ScoreTest, TheBannerOfAUnisonDoesNotWaitForWhoeverWasOutAsItBegan) {
  for (ChartTrack* track : {&mGuitar, &mBass}) Phrase(*track, 4);
  mDrums.Gem(Tick(4), {1}).Note(Tick(4), kEnergyNote, Tick(3.5f)).Gem(Tick(12), {1});
  Begin({{kTrackGuitar}, {kTrackBass}, {kTrackDrum}}, 16);
  Band()[0].Skip([](int gem) { return gem == 1; });
  RunToBeat(3);
  PlayerOf(2).SetEnabledState(kPlayerFailed, 2);
  RunToBeat(6);
  PlayerOf(2).SetEnabledState(kPlayerEnabled, 2);
  RunToBeat(9);
  EXPECT_FALSE(GetTrackPanelDir()->Find<RndDrawable>("ending_bonus/banner.grp")->Showing());
}

TEST_F(ScoreTest, ASingerScoresNothingATritoneOffAndInFullAnOctaveOff) {
  for (const int beat : {4, 10}) {
    mVocals.Sing(Tick(beat), 57, Tick(3), "la").Note(Tick(beat), kVocalPhraseNote, Tick(4));
  }
  Begin({{kTrackVocals}}, 16);
  Band()[0].SetDetune(6);
  RunToBeat(9);
  EXPECT_EQ(PlayerOf(0).GetScore(), 0);
  Band()[0].SetDetune(12);
  Band().Finish();
  EXPECT_GT(PlayerOf(0).GetScore(), 0);
  EXPECT_EQ(PlayerOf(0).GetCurrentStreak(), 1);
}

class CodaTest : public SmallSongTest {
 protected:
  /// Eight beats of free playing, and then a last gem.
  void WriteCoda(int beat) {
    mEvents.Text(Tick(beat), "[coda]");
    for (ChartTrack* track : {&mGuitar, &mDrums}) {
      track->Fill(Tick(beat), Tick(8)).Gem(Tick(beat + 2), {1}).Gem(Tick(beat + 10), {1});
    }
  }

  /// Both players swing once a second, three times, and then have a last gem to hit.
  void PlayCoda(bool drummerHitsLastGem) {
    for (ChartTrack* track : {&mGuitar, &mDrums}) track->Gem(Tick(4), {1});
    WriteCoda(8);
    Begin({{kTrackGuitar}, {kTrackDrum}}, 22);
    Band()[1].Skip([=](int gem) { return gem == 2 && !drummerHitsLastGem; });
    for (const float beat : {9, 11, 13}) {
      RunToBeat(beat);
      Band()[0].Swing(2);
      Band()[1].Swing(2);
    }
    RunToBeat(17);
    EXPECT_EQ(TheGame->GetMainPerformer()->CodaScore(), 3 * 100 + 3 * 500);
    Band().Finish();
  }
};

TEST_F(CodaTest, ItsPointsCountWhenAllHitTheLastGem) {
  PlayCoda(true);
  EXPECT_EQ(PlayerOf(0).GetScore(), kHead + 3 * 100);
  EXPECT_EQ(PlayerOf(1).GetScore(), kHead + 3 * 500);
  for (const int user : {0, 1}) EXPECT_EQ(PlayerOf(user).GetBaseMaxPoints(), kHead) << user;
}

TEST_F(CodaTest, AGemMissedJustBeforeItLeavesItsPoints) {
  mGuitar.Gem(Tick(7.9f), {1});
  WriteCoda(8);
  Begin({{kTrackGuitar}}, 22);
  Band()[0].Skip([](int gem) { return gem == 0; });
  RunToBeat(9);
  Band()[0].Swing(2);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), 100);
}

TEST_F(CodaTest, WhatIsPlayedAfterItWasLostGathersNothing) {
  Run(mGuitar, 4, 2);
  Run(mDrums, 4, 2);
  WriteCoda(8);
  Begin({{kTrackGuitar}, {kTrackDrum}}, 22);
  RunToBeat(10);
  TheGame->GetDuvi(0)->BlowCoda(1);
  Band()[0].Swing(2);
  Script("{player1 remote_coda_hit 3052 2}");
  EXPECT_EQ(TheGame->GetMainPerformer()->CodaScore(), 0);
}

TEST_F(CodaTest, OneMissBlowsItForAll) {
  PlayCoda(false);
  EXPECT_EQ(TheGame->GetMainPerformer()->GetScore(), 2 * kHead);
}

TEST_F(CodaTest, APartThatEndsBeforeItKeepsNobodyFromItsPoints) {
  Run(mBass, 4, 2);
  mGuitar.Gem(Tick(4), {1});
  WriteCoda(8);
  Begin({{kTrackGuitar}, {kTrackBass}}, 22);
  RunToBeat(9);
  Band()[0].Swing(2);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), kHead + 100);
}

TEST_F(CodaTest, EachRivalIsPaidForTheLastGemsOfItsOwnTurns) {
  constexpr int kFirstTurnNote = 105;
  struct Turns {
    std::string_view song;
    float firstEnd;  ///< The second rival has the rest.
  };
  constexpr Turns kCases[] = {{"shared", 18.5f}, {"theirs", 6}};
  mEvents.Text(Tick(8), "[coda]");
  for (const auto& [song, firstEnd] : kCases) {
    mGuitar = ChartTrack("PART GUITAR");
    Run(mGuitar, 4, 4);
    mGuitar.Fill(Tick(8), Tick(8)).Gem(Tick(18), {1}).Gem(Tick(19), {1});
    mGuitar.Note(Tick(4), kFirstTurnNote, Tick(firstEnd - 4));
    mGuitar.Note(Tick(firstEnd), kFirstTurnNote + 1, Tick(20 - firstEnd));
    Write(24, song);
  }
  Form({{kTrackGuitar}, {kTrackGuitar}}, "tug_of_war");
  for (const Turns& turns : kCases) {
    SCOPED_TRACE(turns.song);
    ASSERT_TRUE(Band().Start(Symbol(turns.song)));
    RunToBeat(9);
    for (const int user : {0, 1}) Band()[user].Swing(2);
    RunToBeat(17);
    const int scores[] = {PlayerOf(0).GetScore(), PlayerOf(1).GetScore()};
    Band().Finish();
    for (const int user : {0, 1}) EXPECT_EQ(PlayerOf(user).GetScore(), scores[user] + 100) << user;
    Band().Leave();
  }
}

TEST_F(CodaTest, WhenAMemberLeavesTheOthersStillWinTheSongAndItsCoda) {
  Run(mGuitar, 4, 90);
  Run(mDrums, 4, 90);
  WriteCoda(96);
  Begin({{kTrackGuitar}, {kTrackDrum}}, 110);
  RunToBeat(6);
  Band()[1].SetIdle(true);
  PlayerOf(1).Handle(Message("remote_player_left", 1), true);
  RunToBeat(97);
  Band()[0].Swing(2);
  RunToBeat(105);
  const int score = PlayerOf(0).GetScore();
  EXPECT_GT(PlayerOf(0).GetCodaPoints(), 0);
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  EXPECT_EQ(PlayerOf(0).GetScore(), score + 100);
}

TEST_F(ScoreTest, StarsFollowTheShareOfTheBasePoints) {
  Run(mGuitar, 4, 40);
  Begin({{kTrackGuitar}}, 48);
  // The base is 1000 points.
  const std::pair<int, float> kCases[] = {{0, 0},       {100, 0.5f},  {200, 1},  {750, 2.5f},
                                          {1400, 3.5f}, {3500, 5.5f}, {99999, 6}};
  for (const auto& [score, stars] : kCases) {
    PlayerOf(0).ForceScore(score);
    EXPECT_NEAR(PlayerOf(0).GetNumStarsFloat(false), stars, 1e-4) << score;
    EXPECT_EQ(PlayerOf(0).GetNumStars(), std::max(1, static_cast<int>(stars))) << score;
  }
  PlayerOf(0).GetUser()->SetDifficulty(kDifficultyHard);
  EXPECT_EQ(PlayerOf(0).GetNumStars(), 5) << "The sixth is for experts";
  Script("{player0 win 4}");
  EXPECT_EQ(PlayerOf(0).GetScore(), 1801);
  EXPECT_EQ(PlayerOf(0).GetStarRating(), Symbol("SSSS"));
}

TEST_F(ScoreTest, TheHigherScoreWinsADuelAndNobodyFails) {
  Run(mGuitar, 4, 60);
  Begin({{kTrackGuitar}, {kTrackGuitar}}, 66, "score_duel");
  Band()[0].SetIdle(true);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetEnabledState(), kPlayerEnabled);
  EXPECT_EQ(PlayerOf(1).GetScore(), kHead * (9 + 10 * 2 + 10 * 3 + 31 * 4));
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWonDuvi1);
  EXPECT_EQ(TheGame->GetResultForPlayer(0), kGameLost);
  EXPECT_EQ(TheGameConfig->WinningPlayer(), 1);
}

TEST_F(ScoreTest, AFlawlessDuelIsATieWhateverTheDifficulties) {
  for (int beat = 4; beat < 44; ++beat) {
    mGuitar.Gem(Tick(beat), {1});
    if (beat % 2 == 0) mGuitar.Gem(Tick(beat), {1}, 60, kDifficultyEasy);
  }
  mGuitar.Note(Tick(20), kSoloNote, Tick(20));
  Write(50);
  Form({{kTrackGuitar, kDifficultyExpert}, {kTrackGuitar, kDifficultyEasy}}, "score_duel");
  ASSERT_TRUE(Band().Start("small"));
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), (kHead * (9 + 20 + 30 + 44 + 32) + 3000) / 2);
  EXPECT_EQ(TheGamePanel->GetResult(), kGameTie);
}

TEST_F(ScoreTest, InATugOfWarBonusesCancelAndTheLeadIsLimited) {
  Run(mGuitar, 4, 5);
  mGuitar.Note(Tick(4), kSoloNote, Tick(5));
  Begin({{kTrackGuitar}, {kTrackGuitar}}, 14, "tug_of_war");
  Band()[1].Skip([](int gem) { return gem == 2; });
  RunToBeat(11);
  EXPECT_EQ(PlayerOf(0).GetScore(), 5 * kHead + (5 * 100 - 5 * 20));
  EXPECT_EQ(PlayerOf(1).GetScore(), 4 * kHead);

  PlayerOf(0).ForceScore(50000);
  RunToBeat(12);
  EXPECT_EQ(PlayerOf(0).GetScore(), 4 * kHead + 10000);
  PlayerOf(1).ForceScore(PlayerOf(0).GetScore() - 150);
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameTie);
}

TEST_F(ScoreTest, ABonusBeyondTheGreatestLeadCostsTheOtherSideNothing) {
  Run(mGuitar, 4, 5);
  Begin({{kTrackGuitar}, {kTrackGuitar}}, 14, "tug_of_war");
  RunToBeat(10);
  PlayerOf(0).ForceScore(50000);
  for (const int user : {0, 1}) {
    TheGame->AddBonusPoints(user, 500, 0);
    Band().RunFrame();
  }
  EXPECT_EQ(PlayerOf(1).GetScore(), 5 * kHead);
}

TEST_F(ScoreTest, InATugOfWarEachPlaysTheirTurnsAndBothPlayTheRest) {
  constexpr int kFirstPlayerNote = 105;
  Run(mGuitar, 4, 10);
  mGuitar.Note(Tick(4), kFirstPlayerNote, Tick(3.5f));
  mGuitar.Note(Tick(8), kFirstPlayerNote + 1, Tick(1.5f));
  Begin({{kTrackGuitar}, {kTrackGuitar}}, 18, "tug_of_war");
  Band().Finish();
  for (const auto& [user, gems] : {std::pair{0, 4 + 4}, {1, 2 + 4}}) {
    EXPECT_EQ(PlayerOf(user).GetLongestStreak(), gems);
    EXPECT_EQ(PlayerOf(user).GetStats().mNotesHitFraction, 1);
  }
}

TEST_F(ScoreTest, EnergyDeployedInTheRivalsTurnWaitsAndShowsThatItIsSpent) {
  constexpr int kFirstPlayerNote = 105;
  Run(mGuitar, 4, 8);
  mGuitar.Note(Tick(4), kFirstPlayerNote + 1, Tick(3.5f))
      .Note(Tick(8), kFirstPlayerNote, Tick(3.5f));
  Begin({{kTrackGuitar}, {kTrackGuitar}}, 14, "tug_of_war");
  RunToBeat(5);
  PlayerOf(0).SetEnergy(1);
  Deploy(0);
  RunToBeat(7);
  EXPECT_TRUE(PlayerOf(0).IsDeployingDuviEnergy());
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 1);
  EXPECT_EQ(Script("{{{beatmatch player 0} star_power_meter} get state}"),
            DataNode(Symbol("none")));
}

TEST_F(ScoreTest, EnergyRunsOutInATugOfWarWhoseSongMarksNoTurns) {
  Run(mGuitar, 4, 8);
  Begin({{kTrackGuitar}, {kTrackGuitar}}, 14, "tug_of_war");
  RunToBeat(4);
  PlayerOf(0).SetEnergy(1);
  Deploy(0);
  RunToBeat(8);
  EXPECT_LT(PlayerOf(0).GetEnergy(), 0.9f);
}

TEST_F(ScoreTest, TheKicksThatTheGamePlaysNeedNoPedalAndMindNone) {
  for (int beat = 4; beat < 12; ++beat) mDrums.Gem(Tick(beat), {beat % 2 ? 0 : 1});
  Write(16);
  Form({{kTrackDrum}});
  Script("{modifier_mgr activate_modifier mod_autokick}");
  ASSERT_TRUE(Band().Start("small"));
  Band()[0].Skip([](int gem) { return gem % 2 == 1; });
  RunToBeat(5.1f);
  Band()[0].Swing(0);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetLongestStreak(), 8);
}

}  // namespace
