#include "backend/services/ScoresService.h"
#include "game/band/profile/Profile.h"
#include "game/menus/leaderboards/Leaderboard.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"
#include "game/online/service/ServiceTest.h"

namespace {

class Boards : public ServiceTest {
 protected:
  /// The rival at rank n has scored 10,000 - 10n.
  void Open(int rivals, int ownScore) {
    Owner().UpdateSoloScore("slowneon", kTrackDrum, kDifficultyHard, ownScore);
    LogIn();
    for (int rank = 1; rank <= rivals; ++rank) {
      const auto* rival =
          BackEnd().GetAccounts().Create(MakeString("R%d;secret", rank), Dideze::RandomKey());
      BackEnd().FindService<Dideze::ScoresService>()->RecordPlayer(rival->id, 3, "slowneon",
                                                                   10'000 - 10 * rank);
    }
    TheLeaderboards->Highlight().token = "slowneon";
    Script(
        "{leaderboards set_offline 0} {leaderboards set_track_type 0} {leaderboards set_page_size "
        "10}");
  }

  /// Sends the message, and then gives the page's first rank, its size and the cursor's rank.
  String After(std::string_view message) {
    Script(MakeString("{leaderboards %s}", message));
    if (!RunUntil([] { return Script("{leaderboards enum_complete}").Bool(); }, 2)) return "stuck";
    const auto rank = [](int row) { return TheLeaderboards->Text(row, row, "rank"); };
    return MakeString("%s+%d @%s", rank(0), TheLeaderboards->NumData(),
                      rank(Script("{leaderboards get_user_pos}").Int()));
  }

  /// A page of rows for the players with those ranks, of whom `own` is this machine's.
  static Bytes Page(int method, int first, int last, int own) {
    String text = MakeString("%02x800000 %02x000000", method, last - first + 1);
    for (int rank = last; rank >= first; --rank) {
      text += MakeString("'P' 0000000000000000 %02x000000 00 %02x000000 01000000",
                         rank == own ? 4 : 100 + rank, rank);
    }
    return Wire(text);
  }
};

TEST_F(Boards, TheLiveBoardPagesFromTheOwnRowToBothEnds) {
  Open(29, 9'895);
  EXPECT_EQ(After("enumerate"), "6+10 @11");
  EXPECT_EQ(Script("{leaderboards get_champ_text name}").Str(), "R1");
  EXPECT_EQ(After("request_new_page 0"), "1+10 @5") << "The row above the first";
  EXPECT_EQ(After("request_new_page 0"), "1+10 @5");
  EXPECT_EQ(After("request_new_page 1"), "11+10 @11");
  EXPECT_EQ(After("request_new_page 1"), "21+10 @21");
  Script("{leaderboards set_user_pos 9}");
  EXPECT_EQ(After("request_new_page 1"), "21+10 @30") << "The page after the last is empty";
  EXPECT_EQ(After("next_landmark 9"), "1+10 @1");
  EXPECT_EQ(After("next_landmark 0"), "6+10 @11");
  Script("{leaderboards set_limits (99 99 99 15 99)}");
  EXPECT_EQ(After("request_new_page 1"), "6+10 @11");
  Script("{leaderboards set_limits (99 99 99 15)}");
  EXPECT_EQ(After("request_new_page 1"), "16+10 @16");
}

TEST_F(Boards, WhoeverIsNotRankedSeesTheEndAndWhatItTakes) {
  Open(12, 0);
  EXPECT_EQ(After("enumerate"), "3+10 @12");
  EXPECT_EQ(TheLeaderboards->GetLowScore(), 1);
  Script("{leaderboards set_limits (99 99 99 12 99)}");
  EXPECT_EQ(After("enumerate"), "3+10 @12");
  EXPECT_EQ(TheLeaderboards->GetLowScore(), 9'881);
  EXPECT_EQ(After("rotate_filter"), "+0 @");
  EXPECT_EQ(After("rotate_filter"), "+0 @") << "A score of 0 makes no local row";
}

TEST_F(Boards, TheFriendsBoardCentresOnTheOwnRowAndPagesInMemory) {
  Open(0, 0);
  Script("{leaderboards rotate_filter} {leaderboards enumerate}");
  BackEnd().answer = Page(3, 1, 32, 21);
  BackEnd().requests.clear();
  ASSERT_TRUE(RunUntil(
      [&] { return Script("{leaderboards enum_complete}"), !BackEnd().requests.empty(); }));
  BackEnd().answer.reset();
  EXPECT_EQ(After("get_filter"), "16+10 @21");
  BackEnd().silent = true;
  EXPECT_EQ(After("request_new_page 1"), "26+7 @26");
  EXPECT_EQ(After("request_new_page 1"), "26+7 @26");
  EXPECT_EQ(After("next_landmark 6"), "1+10 @1");
  EXPECT_EQ(After("enumerate_landmark 2"), "1+10 @3");
  EXPECT_EQ(After("request_new_page 0"), "1+10 @3");
  EXPECT_EQ(Script("{{leaderboards get_shortcut_provider} num_data}").Int(), 32);
  EXPECT_EQ(After("enumerate_landmark 12"), "8+10 @13");
  EXPECT_EQ(After("request_new_page 0"), "1+10 @7");
}

TEST_F(Boards, OfflineThereIsOnlyTheLocalBoard) {
  Open(3, 40);
  Script("{leaderboards set_offline 1} {leaderboards enumerate}");
  EXPECT_FALSE(Script("{leaderboards enum_complete}").Bool());
  EXPECT_TRUE(Script("{leaderboards enum_complete}").Bool());
  EXPECT_EQ(After("rotate_filter"), "1+1 @1");
  EXPECT_EQ(Script("{leaderboards get_filter}").Int(), 2);
  EXPECT_EQ(TheLeaderboards->Text(0, 0, "name"), "Ann");
}

TEST_F(Boards, MissingBoardsAndLandmarksArePassedOver) {
  Open(0, 0);
  EXPECT_EQ(After("enumerate"), "+0 @");
  // A page comes, although there was neither a champion nor a friend.
  BackEnd().answer = Page(2, 1, 3, 0);
  EXPECT_EQ(After("request_new_page 0"), "1+3 @1");
  EXPECT_EQ(After("next_landmark 0"), "1+3 @1");
  EXPECT_EQ(After("enumerate_landmark 5"), "1+3 @1");

  Script("{leaderboards clear_type}");
  EXPECT_FALSE(Script("{leaderboards enum_complete}").Bool());
  for (const int type : {3, 9, -1}) {
    Script(MakeString("{leaderboards set_type %d} {leaderboards enumerate}", type));
    bool complete = false;
    EXPECT_TRUE(
        RunUntil([&] { return complete |= Script("{leaderboards enum_complete}").Bool(); }, 2));
    EXPECT_EQ(TheLeaderboards->GetCurrentBoard(), nullptr);
  }
}

TEST_F(Boards, OnlyAPlayersNameEndsAtASemicolon) {
  const LeaderboardResultRow band{.entry = EntityID::Band({1, 2, 3, 4}), .name = "AC;DX"};
  const LeaderboardResultRow player{.entry = EntityID::Player(5), .name = "Ann;5"};
  EXPECT_EQ(Leaderboard::GetTextFromRow(&band, "name"), "AC;DX");
  EXPECT_EQ(Leaderboard::GetTextFromRow(&player, "name"), "Ann");
}

}  // namespace
