#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/band/songs/SongMgr.h"
#include "game/hud/SongClock.h"
#include "game/play/SmallSongTest.h"
#include "game/play/session/ClockSmoother.h"

namespace {

class TransportTest : public SmallSongTest {
 protected:
  static constexpr int kFullScore = kHead * (9 + 10 * 2 + 3);

  TransportTest() { Run(mGuitar, 4, 20); }

  void PauseFor(float seconds) {
    Script("{game set_paused TRUE}");
    const float pausedAt = SongClockMs();
    Band()[0].Swing(0);
    RunSeconds(seconds);
    EXPECT_EQ(SongClockMs(), pausedAt);
    Script("{game set_paused FALSE}");
    Band().RunFrame();
    EXPECT_NEAR(SongClockMs(), pausedAt + 17, 20);
  }
};

TEST_F(TransportTest, APauseHoldsTheClockAndTakesNoInput) {
  Begin({{kTrackGuitar}}, 26);
  RunToBeat(-2);
  PauseFor(5);
  RunToBeat(10.5f);
  PauseFor(5);
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), kFullScore);
}

TEST_F(TransportTest, AButtonHeldWhileResumingSpendsNoEnergy) {
  mGuitar.Note(Tick(4), kEnergyNote, Tick(2.5f)).Note(Tick(7), kEnergyNote, Tick(2.5f));
  Begin({{kTrackGuitar}}, 26);
  RunToBeat(12.5f);
  Script("{game set_paused TRUE}");
  Band()[0].Pad().Press(kPadSelect);
  RunSeconds(0.5f);
  Script("{game set_paused FALSE}");
  RunToBeat(14.5f);
  EXPECT_EQ(PlayerOf(0).GetEnergy(), 0.5f);
  Band()[0].Pad().Release(kPadSelect);
  RunToBeat(15.5f);
  Deploy(0);
  RunToBeat(16);
  EXPECT_TRUE(PlayerOf(0).IsDeployingDuviEnergy());
}

TEST_F(TransportTest, ARestartPlaysTheSongAfreshFromAPauseOrAResult) {
  Begin({{kTrackGuitar}}, 26);
  RunToBeat(12);
  Script("{game set_paused TRUE}");
  for (int attempt = 0; attempt < 2; ++attempt) {
    Script("{game_restart}");
    RunSeconds(1);
    EXPECT_LT(SongClockMs(), 0);
    EXPECT_EQ(PlayerOf(0).GetScore(), 0);
    Band().Finish();
    EXPECT_EQ(PlayerOf(0).GetScore(), kFullScore);
    EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  }
}

TEST_F(TransportTest, AJumpScoresOnlyWhatFollowsIt) {
  Begin({{kTrackGuitar}}, 26);
  for (const auto& [fromBeat, toBeat] : {std::pair{8.5f, 18.5f}, std::pair{22.5f, 14.5f}}) {
    RunToBeat(fromBeat);
    TheGame->Jump(Ms(toBeat), true);
    TheGame->Start();
    ASSERT_TRUE(Band().RunUntil([] { return !TheGame->IsWaiting(); }));
    EXPECT_NEAR(SongClockMs(), Ms(toBeat), 40);
  }
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), 9 * kHead);
  EXPECT_EQ(PlayerOf(0).GetNotesHitFraction(), 1);
}

TEST_F(TransportTest, ASongThatIsQuitLeavesTheNextOnePlayable) {
  Begin({{kTrackGuitar}}, 26);
  RunToBeat(8);
  Band().Leave();
  EXPECT_EQ(TheGame, nullptr);
  ASSERT_TRUE(Band().Start("small"));
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), kFullScore);
}

TEST_F(TransportTest, ASoundThatWasPausedWithTheSongIsNotHeardAgainAfterARestartOrTheSong) {
  Begin({{kTrackGuitar}}, 26);
  RunToBeat(8);
  const Sequence* sound = TheSynth->Find<Sequence>("rocket_burst.cue");
  ASSERT_TRUE(sound);
  const auto pauseSound = [&] {
    TheSynth->Play("rocket_burst.cue");
    Script("{game set_paused TRUE}");
    RunSeconds(8);
    EXPECT_EQ(sound->Instances().size(), 1);
    TheSynth->Play("rocket_burst.cue");
  };
  pauseSound();
  Script("{game_restart}");
  RunFrames(2);
  EXPECT_EQ(sound->Instances().size(), 1);
  RunSeconds(3);
  pauseSound();
  Band().Leave();
  RunFrames(2);
  EXPECT_LE(sound->Instances().size(), 1);
}

TEST_F(TransportTest, ASongWhoseAudioEndsEarlyIsStillWon) {
  Write(4, "short");
  Write(26);
  mUserFolder.Write(SongFiles("small") + ".mogg", mUserFolder.Read(SongFiles("short") + ".mogg"));
  Form({{kTrackGuitar}});
  ASSERT_TRUE(Band().Start("small"));
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
}

TEST_F(TransportTest, BrokenPacksAreReportedAndTheOtherSongsStillPlay) {
  for (const char* name : {"small", "record", "chart", "audio", "mute", "endless"}) Write(26, name);
  mUserFolder.Write("packs/record/songs/songs.dta", "(record (name 7))");
  mUserFolder.Write(SongFiles("chart") + ".mid", mChart.File().substr(0, 60));
  mUserFolder.Write(SongFiles("audio") + ".mogg", "not a sound");
  std::remove(mUserFolder.PathOf(SongFiles("mute") + ".mogg").c_str());
  mUserFolder.Write(SongFiles("endless") + ".mid", mChart.File());
  Form({{kTrackGuitar}});
  EXPECT_FALSE(TheSongMgr->HasSong("record"));
  EXPECT_GT(mWarnings.Take("left out"), 0);

  for (const char* song : {"record", "chart", "audio", "mute", "endless"}) {
    EXPECT_FALSE(Band().Start(song)) << song;
    EXPECT_EQ(mWarnings.Take("cannot be played"), 1) << song;
    Band().Leave();
    mWarnings.Take();
  }
  ASSERT_TRUE(Band().Start("small"));
  Band().Finish();
  EXPECT_EQ(PlayerOf(0).GetScore(), kFullScore);
}

TEST(ClockSmootherTest, FollowsASteadyClockAndDampsItsJolts) {
  ClockSmoother clock;
  float ms = 0;
  for (int frame = 0; frame < 40; ++frame) {
    ms += 16;
    EXPECT_FLOAT_EQ(clock.Smooth(ms), ms);
  }
  EXPECT_FLOAT_EQ(clock.Smooth(ms + 56), ms + 40);
  EXPECT_FLOAT_EQ(clock.Smooth(ms - 100), ms + 40);
  clock.Reset();
  EXPECT_FLOAT_EQ(clock.Smooth(5), 5);
}

}  // namespace
