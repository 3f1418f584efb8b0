#include "game/play/band/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/songs/SongDB.h"
#include "support/play/PlayTest.h"

namespace {

class WholeSongTest : public PlayTest {
 protected:
  static constexpr char kEasiestSong[] = "papersatellites";

  void FormFullBand(Difficulty level) {
    Form({{kTrackGuitar, level}, {kTrackBass, level}, {kTrackDrum, level}, {kTrackVocals, level}});
  }
};

using SongAndLevel = std::pair<const char*, Difficulty>;
class PerfectBandTest : public WholeSongTest, public testing::WithParamInterface<SongAndLevel> {};

TEST_P(PerfectBandTest, WinsFiveStarsWithEveryNoteHit) {
  FormFullBand(GetParam().second);
  ASSERT_TRUE(Band().Start(GetParam().first));
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  EXPECT_EQ(TheGame->GetMainPerformer()->GetNumStars(), 5);
  for (const Player* player : TheGame->GetActivePlayers()) {
    SCOPED_TRACE(player->GetUser()->GetTrackSym().Str());
    EXPECT_EQ(player->GetStats().mNotesHitFraction, 1);
    EXPECT_EQ(player->GetCurrentStreak(), player->GetLongestStreak());
    EXPECT_EQ(GetStarsForScore(player->GetScore(), player->UserNum()), 5);
  }
}

INSTANTIATE_TEST_SUITE_P(Songs, PerfectBandTest,
                         testing::Values(SongAndLevel{"papersatellites", kDifficultyEasy},
                                         SongAndLevel{"slowneon", kDifficultyMedium},
                                         SongAndLevel{"ironweather", kDifficultyExpert}));

TEST_F(WholeSongTest, AnIdleBandFails) {
  FormFullBand(kDifficultyEasy);
  ASSERT_TRUE(Band().Start(kEasiestSong));
  for (int user = 0; user < kMaxUsers; ++user) Band()[user].SetIdle(true);
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameLost);
  EXPECT_EQ(TheGame->GetMainPerformer()->GetScore(), 0);
}

TEST_F(WholeSongTest, ANewcomerWhoHitsOneGemInThreePassesOnEasyButOneWhoDoesNothingFails) {
  Form({{kTrackGuitar, kDifficultyEasy}}, "qp_solo");
  ASSERT_TRUE(Band().Start(kEasiestSong));
  Band()[0].Skip([](int gem) { return gem % 3 != 0; });
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);

  Script("{game_restart}");
  Band()[0].SetIdle(true);
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameLost);
}

TEST_F(WholeSongTest, ASingerATritoneOffScoresNextToNothingAndFails) {
  Form({{kTrackVocals, kDifficultyMedium}}, "qp_solo");
  ASSERT_TRUE(Band().Start(kEasiestSong));
  Band()[0].SetDetune(6);
  Band().Finish();
  // Where the tune leaps, the wrong pitch of one note is for a moment right for its neighbour.
  EXPECT_LT(PlayerOf(0).GetScore(), PlayerOf(0).GetBaseMaxPoints() / 100);
  EXPECT_EQ(TheGamePanel->GetResult(), kGameLost);
}

}  // namespace
