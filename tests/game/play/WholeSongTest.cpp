#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "support/play/PlayTest.h"

namespace {

class WholeSongTest : public PlayTest {
 protected:
  static constexpr char kEasiestSong[] = "papersatellites";
  static constexpr float kLongestSongSeconds = 300;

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
    EXPECT_GE(GetStarsForScore(player->GetScore(), player->UserNum()), 5);
  }
}

INSTANTIATE_TEST_SUITE_P(Songs, PerfectBandTest,
                         testing::Values(SongAndLevel{"papersatellites", kDifficultyEasy},
                                         SongAndLevel{"slowneon", kDifficultyMedium},
                                         SongAndLevel{"ironweather", kDifficultyExpert}));

TEST_F(WholeSongTest, ARestartedAndPausedBandScoresAsBeforeAndAfterAJumpMissesNothing) {
  constexpr float kHalfWayMs = 40000;
  constexpr int kSinger = 3;
  FormFullBand(kDifficultyEasy);
  ASSERT_TRUE(Band().Start(kEasiestSong));
  Band().RunToMs(kHalfWayMs);
  std::vector<int> scores;
  for (int user = 0; user < kMaxUsers; ++user) scores.push_back(PlayerOf(user).GetScore());

  Script("{game_restart}");
  RunSeconds(1);
  Band().RunToMs(kHalfWayMs / 2);
  Script("{game set_paused TRUE}");
  RunSeconds(2);
  Script("{game set_paused FALSE}");
  Band().RunToMs(kHalfWayMs);
  for (int user = 0; user < kMaxUsers; ++user) {
    // A sustain and a sung note earn by the frame, and the frames fall elsewhere.
    EXPECT_NEAR(PlayerOf(user).GetScore(), scores[user], scores[user] / 100) << user;
  }

  TheGame->Jump(kHalfWayMs * 1.5f, true);
  TheGame->Start();
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  EXPECT_GT(PlayerOf(kSinger).GetScore(), 0);
  for (int user = 0; user < kSinger; ++user) EXPECT_EQ(PlayerOf(user).GetNotesHitFraction(), 1);
}

struct Contest {
  const char* mode;
  const char* song;
  TrackType part;
  Difficulty level = kDifficultyExpert;
};
class FlawlessRivalsTest : public WholeSongTest, public testing::WithParamInterface<Contest> {};

TEST_P(FlawlessRivalsTest, DrawWhoeverBegins) {
  const auto& [mode, song, part, level] = GetParam();
  Form({{part, level}, {part, level}}, mode);
  ASSERT_TRUE(Band().Start(song));
  bool deployed = false;
  Band().RunUntil(
      [&] {
        for (Player* player : TheGame->GetActivePlayers()) {
          // A drummer does so by finishing a fill.
          if (part != kTrackDrum && player->CanDeployStarPower()) {
            player->DeployDuviEnergyIfPossible();
          }
          deployed |= player->IsDeployingDuviEnergy();
        }
        return TheGamePanel->IsGameOver();
      },
      kLongestSongSeconds);
  EXPECT_TRUE(deployed);
  EXPECT_EQ(TheGamePanel->GetResult(), kGameTie);
}

INSTANTIATE_TEST_SUITE_P(Songs, FlawlessRivalsTest,
                         testing::Values(Contest{"tug_of_war", "papersatellites", kTrackDrum},
                                         Contest{"tug_of_war", "ironweather", kTrackDrum},
                                         Contest{"tug_of_war", "slowneon", kTrackBass},
                                         Contest{"tug_of_war", "slowneon", kTrackVocals,
                                                 kDifficultyEasy},
                                         Contest{"tug_of_war", "ironweather", kTrackGuitar},
                                         Contest{"score_duel", "slowneon", kTrackDrum},
                                         Contest{"score_duel", "papersatellites", kTrackBass},
                                         Contest{"score_duel", "slowneon", kTrackGuitar},
                                         Contest{"score_duel", "papersatellites", kTrackVocals}));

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
