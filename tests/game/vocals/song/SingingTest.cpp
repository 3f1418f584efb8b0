#include <limits>

#include "VocalSongTest.h"
#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/Scalar.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/mic/MicWii.h"
#include "engine/synth/voice/WiiFX.h"
#include "engine/system/data/DataFile.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "support/audio/Recording.h"
#include "support/audio/Singer.h"

namespace {

class SingingTest : public VocalSongTest {
 protected:
  static auto IsPhrases(int phraseValues) { return testing::Eq(phraseValues * kPhraseValue); }
};

TEST_F(SingingTest, PerfectPhrasesRaiseTheMultiplierAndAWrongOneEndsIt) {
  for (const int beat : {4, 8, 12, 16, 20, 24, 28}) Line(beat);
  Begin({{kTrackVocals}}, 34);
  Band()[0].SetDetune(-12);
  RunToBeat(23.7f);
  Band()[0].SetDetune(-3);
  RunToBeat(27.7f);
  Band()[0].SetDetune(0);
  Band().Finish();

  EXPECT_THAT(Vocalist().GetScore(), IsPhrases(1 + 2 + 3 + 4 + 4 + 0 + 1));
  EXPECT_EQ(Vocalist().GetLongestStreak(), 5);
  EXPECT_FLOAT_EQ(Vocalist().GetNotesHitFraction(), std::sqrt(6 / 7.0f));
  EXPECT_EQ(Vocalist().GetBaseMaxPoints(), 7 * kPhraseValue);
  EXPECT_EQ(Vocalist().GetBaseMaxStreakPoints(), (1 + 2 + 3 + 4 * 4) * kPhraseValue);
}

TEST_F(SingingTest, WithoutSmoothUpdateAPhraseScoresAtItsEnd) {
  Line(4);
  Write(10);
  Form({{kTrackVocals}});
  TheGameMode->SetProperty("vocal_smooth_update", false);
  ASSERT_TRUE(Band().Start("small"));
  RunToBeat(7.2f);
  EXPECT_EQ(Vocalist().GetScore(), 0);
  Band().Finish();
  EXPECT_EQ(Vocalist().GetScore(), kPhraseValue);
  EXPECT_EQ(Vocalist().GetBaseMaxStreakPoints(), kPhraseValue);
}

TEST_F(SingingTest, AShoutInAGapDeploysTheEnergyOfTwoPhrases) {
  EnergyLine(4);
  EnergyLine(8);
  Line(12);
  Line(24);
  Begin({{kTrackVocals}}, 30);
  RunToBeat(15);
  EXPECT_EQ(Vocalist().GetEnergy(), 0.5f);
  EXPECT_FALSE(Vocalist().IsDeployingDuviEnergy()) << "singing is no shout";
  RunToBeat(17);
  Band()[0].SetIdle(true);
  Band()[0].Voice().Hiss(0.5f);
  RunToBeat(17.6f);
  EXPECT_FALSE(Vocalist().IsDeployingDuviEnergy()) << "too short";
  RunToBeat(18.5f);
  Band()[0].SetIdle(false);
  EXPECT_TRUE(Vocalist().IsDeployingDuviEnergy());
  Band().Finish();
  EXPECT_THAT(Vocalist().GetScore(), IsPhrases(1 + 2 + 3 + 2 * 4));
}

TEST_F(SingingTest, AShoutHitsTheCodaWithoutEnergyEvenWhenWordsFollow) {
  Line(4);
  Line(24);
  mEvents.Text(Tick(12), "[coda]");
  mGuitar.Gem(Tick(4), {1}).Fill(Tick(12), Tick(8)).Gem(Tick(22), {1});
  Begin({{kTrackVocals}, {kTrackGuitar}}, 30);
  RunToBeat(14);
  Band()[1].Swing(2);
  Band()[0].SetIdle(true);
  Band()[0].Voice().Hiss(0.5f);
  RunToBeat(16);
  Band()[0].SetIdle(false);
  Band().Finish();
  EXPECT_EQ(PlayerOf(1).GetScore(), kHead + 100);
}

TEST_F(SingingTest, ARestartTakesTheReverbOfDeployedEnergyOffAtOnce) {
  Line(4);
  Begin({{kTrackVocals}}, 40);
  const auto& mic = dynamic_cast<const MicWii&>(*TheSynth->GetMic(Band()[0].Pad().PadNum()));
  RunToBeat(2);
  Script("{player0 fill_duvi_energy} {player0 force_deploy}");
  RunSeconds(0.1f);
  EXPECT_TRUE(mic.GetFX());
  Script("{game_restart}");
  RunSeconds(0.5f);
  EXPECT_FALSE(mic.GetFX() || TheWiiFX->IsReverb(0));
}

TEST_F(SingingTest, TheReverbOfDeployedEnergyLastsAsLongAsAnyoneDeploysAndTheSongIsOn) {
  Line(4);
  Run(mGuitar, 4, 30);
  Begin({{kTrackVocals}, {kTrackGuitar}}, 40);
  Band()[0].UnplugMicrophone();
  const auto isOn = [&] {
    RunSeconds(0.1f);
    return TheWiiFX->IsReverb(0);
  };
  RunToBeat(2);
  EXPECT_FALSE(isOn());
  Script("{player0 fill_duvi_energy} {player0 force_deploy}");
  Script("{player1 fill_duvi_energy} {player1 force_deploy}");
  EXPECT_TRUE(isOn());
  Script("{player1 empty_duvi_energy}");
  EXPECT_TRUE(isOn());
  Script("{player0 empty_duvi_energy}");
  EXPECT_FALSE(isOn());

  Script("{player1 fill_duvi_energy} {player1 force_deploy}");
  EXPECT_TRUE(isOn());
  Band().Leave();
  EXPECT_FALSE(isOn());
}

TEST_F(SingingTest, SpokenWordsWantAVoice) {
  SpokenLine(4);
  SpokenLine(8);
  Begin({{kTrackVocals}}, 14);
  Band()[0].SetIdle(true);
  RunToBeat(8);
  EXPECT_EQ(Vocalist().GetScore(), 0);
  Band()[0].SetIdle(false);
  Band().Finish();
  EXPECT_THAT(Vocalist().GetScore(), IsPhrases(1));
}

TEST_F(SingingTest, NoiseFromBeforeDoesNotCountAsWords) {
  SpokenLine(4);
  Line(8);
  SpokenLine(12);
  Begin({{kTrackVocals}}, 18);
  Band()[0].SetIdle(true);
  const auto hissUpToBeat = [&](float beat) {
    Band()[0].Voice().Hiss(0.5f);
    RunToBeat(beat);
    Band()[0].Voice().Rest();
    return Vocalist().GetScore();
  };
  const int score = hissUpToBeat(7.1f);
  EXPECT_GT(score, 0);
  Band().Finish();
  EXPECT_EQ(Vocalist().GetScore(), score);

  Script("{game_restart}");
  hissUpToBeat(5);
  Script("{game_restart}");
  RunSeconds(1);
  RunToBeat(8);
  EXPECT_EQ(Vocalist().GetScore(), 0);
}

TEST_F(SingingTest, ShortSungNotesBetweenSpokenOnesAreHeardAtAnyLag) {
  constexpr float kVoiceLeadMs = 30;
  mVocals.Note(Tick(4), kFirstSingerNote, Tick(8));
  for (int i = 0; i < 16; ++i) {
    mVocals.Sing(Tick(4 + i * 0.5f), 60, Tick(0.5f), i % 2 ? "sung" : "word#");
  }
  Write(14);
  Form({{kTrackVocals}});
  const auto shareHeardAt = [&](float lagMs) {
    TheProfileMgr->SetExcessVideoLag(lagMs);
    EXPECT_TRUE(Band().Start("small"));
    Band()[0].SetIdle(true);
    const float offset = TheProfileMgr->GetSyncOffset(Band()[0].Pad().PadNum());
    float frames = 0;
    float heard = 0;
    Band().RunUntil([&] {
      const VocalNoteList& notes = Vocalist().NoteList();
      const float ms = Vocalist().PollMs() + offset;
      if (const VocalNote* note = notes.NoteAt(ms); note && !note->unpitched) {
        ++frames;
        heard += Vocalist().LastFrame().pitch != 0;
      }
      const float pitch = notes.PitchAt(ms + kVoiceLeadMs);
      pitch > 0 ? Band()[0].Voice().Sing(pitch) : Band()[0].Voice().Rest();
      return TheGamePanel->IsGameOver();
    });
    Band().Leave();
    return heard / frames;
  };
  EXPECT_GT(shareHeardAt(0), 0.8f);
  EXPECT_GT(shareHeardAt(200), 0.8f);
}

TEST_F(SingingTest, TheSavedMicrophoneLevelHoldsFromTheStart) {
  Line(4);
  Write(10);
  Form({{kTrackVocals}});
  GameplayOptions& options = *TheDuviUserMgr->GetDuviUser(0)->GetGameplayOptions();
  options.SetMicGain(9);
  options.SetVocalVolume(10);
  ASSERT_TRUE(Band().Start("small"));
  const auto& mic = dynamic_cast<const MicWii&>(*TheSynth->GetMic(Band()[0].Pad().PadNum()));
  EXPECT_FLOAT_EQ(mic.GetGain(), ProfileMgr::SliderIxToRatio(9));
  EXPECT_FLOAT_EQ(mic.GetVolume(), DbToRatio(ProfileMgr::SliderIxToDb(10)));
}

TEST_F(SingingTest, SingersHearThemselvesUnlessTheSongIsPaused) {
  constexpr float kLoud = 0.05f;
  static Recording sHeard;  // The mixer plays on until the game has gone.
  Line(4);
  Begin({{kTrackVocals}}, 30);
  sHeard.StartRecording(TheWiiSynth->GetMixer());
  Band()[0].SetIdle(true);
  Band()[0].Voice().Sing(69);
  const auto ownVoice = [] { return sHeard.ToneLevel(440, 500); };
  RunToBeat(2);
  EXPECT_GT(ownVoice(), kLoud);
  Script("{game set_paused TRUE}");
  RunSeconds(1);
  EXPECT_LT(ownVoice(), kLoud / 10);
  Script("{game set_paused FALSE}");
  RunSeconds(1);
  EXPECT_GT(ownVoice(), kLoud);
}

TEST_F(SingingTest, AMicrophoneIsOffAgainAfterTheSong) {
  Line(4);
  Begin({{kTrackVocals}}, 14);
  const Mic& mic = *TheSynth->GetMic(Band()[0].Pad().PadNum());
  RunToBeat(2);
  EXPECT_TRUE(mic.IsRunning());
  Band().Leave();
  EXPECT_FALSE(mic.IsRunning());
}

TEST_F(SingingTest, AFailedSingersTambourineIsStill) {
  Shake(4);
  Shake(8);
  Begin({{kTrackVocals}, {kTrackGuitar}}, 14);
  RunToBeat(5.5f);
  Vocalist().SetEnabledState(kPlayerFailed, 0);
  RunToBeat(11.5f);
  EXPECT_EQ(Vocalist().GetScore(), 2 * 25);
}

TEST_F(SingingTest, TambourinePhrasesInARowAreOneSoloWithOneBonus) {
  Shake(4);
  Shake(8);
  Begin({{kTrackVocals}}, 14);
  RunToBeat(9.5f);
  Band()[0].SetIdle(true);
  Band()[0].Pad().Tap(kPadGreen);
  RunToBeat(11.5f);
  EXPECT_EQ(Vocalist().GetScore(), 6 * 25) << "a strike between gems hits nothing";
  Vocalist().SetTypeDef(
      DataReadString("player (send_solo_end ($percent $gems) {set $told_gems $gems})"));
  Band().Finish();
  EXPECT_EQ(Script("$told_gems").Int(), 8) << "so that others work out the same bonus";
  EXPECT_EQ(Vocalist().GetScore(), 6 * 25 + 8 * 5);
  EXPECT_EQ(Vocalist().GetBaseMaxPoints(), 8 * 25);
  EXPECT_EQ(Vocalist().GetBaseBonusPoints(), 8 * 25);
  EXPECT_EQ(Vocalist().GetStats().mBestSolo, 75);
}

TEST_F(SingingTest, ATapOnTheMicrophoneStrikesTheTambourine) {
  Shake(4);
  Begin({{kTrackVocals}}, 10);
  Band()[0].SetIdle(true);
  for (const float beat : {4, 5, 7}) {
    RunToBeat(beat);
    Band()[0].Voice().Hiss(0.5f);
    RunToBeat(beat + 0.1f);
    Band()[0].Voice().Rest();
  }
  RunToBeat(7.5f);
  EXPECT_EQ(Vocalist().GetScore(), 3 * 25);
}

TEST_F(SingingTest, AfterAJumpTheNextWholePhraseScores) {
  for (const int beat : {4, 8, 12, 16}) Line(beat);
  Begin({{kTrackVocals}}, 22);
  RunToBeat(18);
  JumpToBeat(9);
  Band().Finish();
  EXPECT_THAT(Vocalist().GetScore(), IsPhrases(1 + 2));
}

TEST_F(SingingTest, ARestartInATambourineSectionLeavesNoBonus) {
  Shake(4);
  Line(8);
  Begin({{kTrackVocals}}, 14);
  RunToBeat(7.4f);
  Script("{game_restart}");
  RunSeconds(1);
  EXPECT_EQ(Vocalist().GetScore(), 0);
  Band().Finish();
  EXPECT_EQ(Vocalist().GetScore(), 4 * 25 + 4 * 25 + kPhraseValue);
}

TEST_F(SingingTest, OnlyARemoteSingerTakesAPeersWordAndOnlyWithinReason) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  Band()[0].SetIdle(true);
  RunToBeat(1);
  EXPECT_TRUE(Vocalist().Handle(Message("remote_hit"), false).IsUnhandled());
  EXPECT_FALSE(Vocalist().IsAutoplay());

  Script("{player0 set_spoofed TRUE} {player0 remote_hit} {player0 remote_solo_end 100 999}");
  Script("{player0 remote_score_phrase 99 FALSE} {player0 remote_vocal_state 1e9 TRUE 7}");
  Vocalist().Handle(Message("remote_vocal_state", std::numeric_limits<float>::quiet_NaN(), true, 0),
                    true);
  RunToBeat(4.5f);
  EXPECT_EQ(Vocalist().GetScore(), 0);
  EXPECT_FLOAT_EQ(Vocalist().LastFrame().pitch, 57 + 6);
}

TEST_F(SingingTest, ARemoteVoiceThatSankWithTheCrowdIsBackAfterARescueOrARetry) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  Band()[0].SetIdle(true);
  Script("{player0 set_spoofed TRUE}");
  const auto volume = [&] {
    Script("{player0 remote_vocal_state 0 TRUE 0}");
    RunSeconds(0.5f);
    return ObjectDir::sMainDir->Find<Fader>("VocalDuckFader")->GetVal();
  };
  Script("{player0 set_crowd_rating 0.2} {player0 remote_update_crowd 0}");
  EXPECT_LT(volume(), -3);
  Script("{player0 set_crowd_rating 1}");  // No word about that comes from there.
  EXPECT_EQ(volume(), 0);
}

TEST_F(SingingTest, InATugOfWarEachSingerScoresOnlyTheirOwnLines) {
  Line(4, 0);
  Line(8, 1);
  Line(12, 0);
  Write(18);
  Form({{kTrackVocals}, {kTrackVocals}}, "tug_of_war");
  ASSERT_TRUE(Band().Start("small"));
  RunToBeat(9);
  DrawnScreenshot("vocal_duel");
  Band().Finish();
  EXPECT_EQ(Vocalist(0).GetTotalHits(), 2);
  EXPECT_EQ(Vocalist(1).GetTotalHits(), 1);
  EXPECT_EQ(Vocalist(1).GetNotesHitFraction(), 1);
}

TEST_F(SingingTest, WhoeverWaitsInATugOfWarIsToldSoAndGetsNeitherEnergyNorTambourine) {
  EnergyLine(4);
  Shake(12);
  Line(20, 1);
  Begin({{kTrackVocals, kDifficultyEasy}, {kTrackVocals, kDifficultyEasy}}, 28, "tug_of_war");
  const auto isToldToWait = [](int user) {
    return Vocalist(user).Lane()->PopupObject()->Property("topic") == DataNode(Symbol("turn"));
  };
  RunToBeat(5);
  EXPECT_TRUE(Vocalist(0).InCommonPhrase());
  EXPECT_FALSE(Vocalist(1).InCommonPhrase());
  RunToBeat(10);
  EXPECT_TRUE(isToldToWait(1) && !isToldToWait(0)) << "between two lines of the other's";
  RunToBeat(13);
  EXPECT_TRUE(Vocalist(0).InTambourinePhrase());
  EXPECT_FALSE(Vocalist(1).InTambourinePhrase());
  RunToBeat(18);
  EXPECT_TRUE(isToldToWait(0) && !isToldToWait(1));
}

TEST_F(SingingTest, ATugOfWarOverLinesForOneSingerIsSungByBoth) {
  Line(4, 0);
  Line(8, 0);
  Write(14);
  Form({{kTrackVocals}, {kTrackVocals}}, "tug_of_war");
  ASSERT_TRUE(Band().Start("small"));
  Band().Finish();
  for (const int user : {0, 1}) EXPECT_EQ(Vocalist(user).GetTotalHits(), 2);
}

class SungSongTest : public PlayTest, public testing::WithParamInterface<const char*> {};

TEST_P(SungSongTest, APerfectSingerWinsWithEveryPhrase) {
  Form({{kTrackVocals}});
  ASSERT_TRUE(Band().Start(GetParam()));
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  EXPECT_EQ(PlayerOf(0).GetNotesHitFraction(), 1);
  EXPECT_EQ(PlayerOf(0).GetNumStars(), 5);
}

INSTANTIATE_TEST_SUITE_P(, SungSongTest,
                         testing::Values("papersatellites", "slowneon", "ironweather"));

TEST_F(SungSongTest, FlawlessSingersDrawADuelWhateverTheDifficulties) {
  Form({{kTrackVocals, kDifficultyExpert}, {kTrackVocals, kDifficultyEasy}}, "score_duel");
  ASSERT_TRUE(Band().Start("slowneon"));
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), PlayerOf(1).GetScore());
  EXPECT_EQ(TheGamePanel->GetResult(), kGameTie);
}

TEST_F(SungSongTest, ASingerATritoneOffFails) {
  Form({{kTrackVocals}});
  ASSERT_TRUE(Band().Start("papersatellites"));
  Band()[0].SetDetune(6);
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameLost);
  // Between two notes the voice brushes past the right pitch.
  EXPECT_LT(PlayerOf(0).GetScore(), 10);
}

}  // namespace
