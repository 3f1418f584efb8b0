#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/play/SmallSongTest.h"

namespace {

/// A set of two songs, from one to the other of which the band carries what it has.
class SetTest : public SmallSongTest {
 protected:
  static constexpr int kDrummer = 1;

  void TearDown() override { TheTour->SetDuvi(nullptr); }

  void FormSet(const TourEvent::Rules& rules = {.noCrowdMeter = true}, int endBeat = 24) {
    Phrase(mDrums, 4);
    Phrase(mDrums, 8);
    mDrums.Fill(Tick(13), Tick(4)).Gem(Tick(20), {1});
    Run(mGuitar, 4, 16);
    Write(endBeat);
    Form({{kTrackGuitar}, {kTrackDrum}});
    mEvent.emplace(*TheSongMgr, "event");
    for (int song = 0; song < 2; ++song) mEvent->AddSong("small");
    mEvent->EditRules() = rules;
    TheTour->SetDuvi(&mBand);
    mBand.SetEvent(&*mEvent);
  }

  void StartNext() {
    Script("{ui goto_screen bot_song_screen}");
    ASSERT_TRUE(Band().RunUntil([] {
      return TheGamePanel->IsUp() && TheGamePanel->GetGameState() == GamePanel::kGameIntro;
    }));
  }

  void PlayFirstSong() {
    StartNext();
    Band().RunToMs(Ms(20.5f));
    PlayerOf(0).SetEnabledState(kPlayerFailed, 0);
    Band().Finish();
    Band().Leave();
    mBand.AdvanceSong(5);
  }

  TourDuviLocal mBand{"The Testers"};
  std::optional<TourChallengeEvent> mEvent;
};

TEST_F(SetTest, ADrummersEnergyAndAGuitaristsFailureLastIntoEachTryAtTheNextSong) {
  FormSet();
  PlayFirstSong();
  StartNext();
  Band()[kDrummer].SetIdle(true);
  RunToBeat(2);
  Script("{game_restart}");
  RunSeconds(1);
  for (const float beat : {13.5f, 14.0f, 14.5f, 15.0f, 15.5f}) {
    RunToBeat(beat);
    Band()[kDrummer].Swing(2);
  }
  RunToBeat(17);
  Band()[kDrummer].Swing(4);
  RunToBeat(18);
  EXPECT_EQ(PlayerOf(0).GetEnabledState(), kPlayerBeingSaved) << "by the drummer's energy";
  EXPECT_EQ(PlayerOf(0).GetTotalHits(), 0);
}

TEST_F(SetTest, AnAbandonedAttemptCountsForNothing) {
  FormSet();
  PlayFirstSong();
  const PersistentGameData before = *mBand.GetPersistentGameData();
  EXPECT_GT(before.accumulatedScore, 0);
  StartNext();
  RunToBeat(10);
  Band().Leave();
  EXPECT_EQ(mBand.GetPersistentGameData()->accumulatedScore, before.accumulatedScore);
  EXPECT_EQ(mBand.GetPersistentGameData()->players[kDrummer].streak,
            before.players[kDrummer].streak);
}

class FailedBeforeTest : public SetTest {
 protected:
  /// The drummer plays without fault to the end of the second song.
  void PlaySecondSong(const TourEvent::Rules& rules) {
    Run(mDrums, 22, 70);
    Run(mGuitar, 22, 70);
    FormSet(rules, 96);
    StartNext();
    RunToBeat(84);
    PlayerOf(0).SetEnabledState(kPlayerFailed, 0);
    Band().Finish();
    ASSERT_EQ(TheGamePanel->GetResult(), kGameWon);
    Band().Leave();
    mBand.AdvanceSong(5);
    StartNext();
    Band().Finish();
    EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  }
};

TEST_F(FailedBeforeTest, WhoeverIsOutFromTheStartDoesNotDragTheBandDown) {
  PlaySecondSong({});
  EXPECT_EQ(PlayerOf(0).GetEnabledState(), kPlayerFailed);
}

TEST_F(FailedBeforeTest, WhoeverNobodyCouldSaveStartsAfresh) {
  PlaySecondSong({.noOverdrive = true});
  EXPECT_EQ(PlayerOf(0).GetStats().mNotesHitFraction, 1);
}

}  // namespace
