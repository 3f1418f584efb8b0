#include <poll.h>

#include <random>

#include "backend/BackEndServer.h"
#include "backend/services/BattlesService.h"
#include "backend/services/FriendsService.h"
#include "backend/settings/BattleSettings.h"
#include "e2e/menus/MenuTest.h"
#include "engine/system/data/DataFile.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/UIList.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "game/net/support/LocalBackEnd.h"
#include "support/backend/BackEndProcess.h"
#include "support/backend/OwnPorts.h"

namespace {

using Dideze::Battle;

class Battles : public MenuTest {
 protected:
  void SetUp() override {
    UseOwnPorts();
    Start();
    Arrive(kTrackGuitar);
  }
  void TearDown() override { mBackEnd.reset(); }

  static TourDuviLocal& FoundBand() {
    Profile& owner = Owner();
    owner.AddNewDuvi(std::make_unique<TourDuviLocal>("The Testers", "neonvale"));
    TheTour->ChooseDuvi(owner.GetDuvi(0));
    return *owner.GetDuvi(0);
  }
  void StartBackEnd() {
    mBackEnd.emplace();
    OpenBattles(*mBackEnd->operator->(), *DataReadFile("config/battles.dta"));
  }
  Battle& ServersBattle(uint32_t id) {
    return *(*mBackEnd)->FindService<Dideze::BattlesService>()->Find(id);
  }

  static bool HasList() { return Script("{== {battle_list_panel get status} ''}").Bool(); }
  void GoToList() {
    FoundBand();
    StartBackEnd();
    Choose({"main_online", "main_battles", "battle_here"});
    Press(Leader(), {kPadGreen});
    BeAnybody();
    ASSERT_EQ(Screen(), "battle_list_screen");
    ASSERT_TRUE(RunUntil(HasList));
  }
  /// Plays the song, and goes on from its results.
  void PlaySong() {
    PlayUntil("results_screen");
    Leader().Press(kPadGreen, false);
    Settle();
    Press(Leader(), {kPadGreen});
  }
  /// Presses, and waits for the service.
  void Ask(std::initializer_list<JoypadButton> buttons) {
    Press(Leader(), buttons);
    ASSERT_TRUE(RunUntil(
        [] { return Screen() != "battle_screen" || Script("{dazi_panel can_cancel}").Bool(); }));
    Settle();
  }

  static UIList& List(std::string_view name) {
    return *TheUI->FocusPanel()->FindInScene<UIList>(name);
  }
  static String Cell(std::string_view list, int row, Symbol slot) {
    return List(list).GetListState().Provider()->Text(row, row, slot);
  }
  /// Reads the dialog, and closes it.
  String TakeNotice() {
    const String event = Script("{duvi_ui current_event}").Str();
    Look(event);
    Press(Leader(), {kPadGreen});
    return event;
  }

  std::optional<LocalBackEnd> mBackEnd;
};

TEST_F(Battles, ABandPlaysOneAndFindsItsRank) {
  ASSERT_NO_FATAL_FAILURE(GoToList());
  Look("battles");
  Ask({kPadGreen});
  EXPECT_EQ(Text("title.lbl"), "Opening Night");
  EXPECT_EQ(Text("mini_timeout.lbl"), "Ends in 6 days, 23 hours");
  EXPECT_EQ(Text("mini_rank.lbl"), "Your band has yet to play this battle.");
  Look("battle_summary");

  Ask({kPadGreen, kPadGreen});
  Tap(Leader(), kPadGreen);
  ASSERT_TRUE(RunUntil([] { return Screen() == "loading_screen"; }));
  EXPECT_EQ(Script("{with loading_panel {cover.mat get alpha}}").Float(), 1);
  Settle();
  EXPECT_STREQ(TheTour->GetDuvi()->GetDaziRivalDuviName(), "The Ferrymen");
  RunSeconds(2);
  Look("battle_game");
  PlaySong();
  const int score = Script("{results_panel get score}").Int();
  EXPECT_EQ(Text("verdict.lbl"), "You win!");
  EXPECT_EQ(Text("theirs_result.lbl"), "6,800");
  Look("battle_outcome");

  Ask({kPadGreen});
  ASSERT_TRUE(score > 15'200 && score < 36'400) << score;
  EXPECT_EQ(ServersBattle(1).At(4).score, static_cast<uint32_t>(score));
  EXPECT_EQ(Text("mini_rank_overall.lbl"), "4th of 6");
  EXPECT_EQ(Text("mini_rank.lbl"), "Beat 36,400 by Night Bus for 3rd place.");
  Look("battle_played");

  Press(Leader(), {kPadUp, kPadGreen});
  EXPECT_EQ(List("overall.lst").Selected(), 3);
  EXPECT_EQ(Cell("overall.lst", 3, "name"), "The Testers");
  Look("battle_ranking");

  // The band's own profile now lists the battle.
  Ask({kPadGreen});
  ASSERT_EQ(Screen(), "band_profile_screen");
  Press(Leader(), {kPadUp});
  ASSERT_TRUE(RunUntil([] { return Script("{tour_profile_panel has_battle_data}").Bool(); }));
  Look("band_battles");
  EXPECT_EQ(Cell("battles.lst", 0, "score"), "4th of 6");
}

TEST_F(Battles, ItsRulesHoldThroughTheSet) {
  ASSERT_NO_FATAL_FAILURE(GoToList());
  Ask({kPadDown, kPadGreen});
  EXPECT_EQ(Text("mini_setlist.lbl"), "Paper Satellites and Slow Neon");
  Look("battle_rules");
  Press(Leader(), {kPadDown, kPadGreen});
  Look("battle_songs");
  Ask({kPadRed, kPadUp, kPadGreen});
  ASSERT_EQ(Screen(), "setup_screen");
  // As far down as the difficulties go.
  Press(Leader(), {kPadGreen, kPadUp, kPadUp, kPadGreen});
  EXPECT_EQ(Script("{{user_mgr get_duvi_user 0} get_difficulty_sym}").Sym(), "medium");
  EXPECT_TRUE(TheTour->GetDuvi()->GetNoOverdrive());

  PlaySong();
  const int firstStreak = TheTour->GetDuvi()->EventResult();
  EXPECT_EQ(ServersBattle(2).NumRanked(), 3u);
  PlaySong();
  ASSERT_EQ(Screen(), "battle_outcome_screen");
  Look("battle_streak");
  EXPECT_GT(TheTour->GetDuvi()->EventResult(), firstStreak * 3 / 2);
  EXPECT_EQ(ServersBattle(2).NumRanked(), 4u);
}

TEST_F(Battles, WhoeverCannotPlayIsToldWhy) {
  Choose({"main_online", "main_battles", "battle_here"});
  EXPECT_EQ(TakeNotice(), "dazi_no_band");
  FoundBand();
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "server_address_screen");
  Press(Leader(), {kPadRed});
  StartBackEnd();
  Press(Leader(), {kPadGreen, kPadGreen});
  BeAnybody();
  ASSERT_TRUE(RunUntil(HasList));

  Ask({kPadDown, kPadDown, kPadGreen});
  Look("battle_conditions");
  Ask({kPadGreen});
  EXPECT_EQ(TakeNotice(), "dazi_refused");
  Press(Leader(), {kPadUp});
  Look("battle_stars");
  Press(Leader(), {kPadRed});
  ASSERT_TRUE(RunUntil(HasList));

  mBackEnd->Kill();
  Press(Leader(), {kPadUp, kPadGreen});
  ASSERT_TRUE(RunUntil([] { return Script("{dazi_panel can_cancel}").Bool(); }, 40));
  Look("battle_unreachable");
  Press(Leader(), {kPadGreen, kPadDown, kPadRed});
  ASSERT_EQ(Screen(), "battle_list_screen");
  EXPECT_EQ(Text("status.lbl"), "The online service cannot be reached.");
}

TEST_F(Battles, DemoModeKeepsOutOfThemAndSaysSo) {
  FoundBand();
  StartBackEnd();
  Choose({"main_options", "main_modifiers", "mod_demomode"});
  Press(Leader(), {kPadRed, kPadRed});
  Choose({"main_online", "main_battles", "battle_here"});
  ASSERT_EQ(Screen(), "login_screen");
  EXPECT_TRUE(RunUntil([] { return Text("status.lbl") == "Demo mode is on"; }));
}

TEST_F(Battles, NobodyHasToWaitForASilentService) {
  ASSERT_NO_FATAL_FAILURE(GoToList());
  mBackEnd->Kill();
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "battle_screen");
  EXPECT_FALSE(Script("{dazi_panel can_cancel}").Bool());
  // As Escape does for a leader at the keyboard.
  Script(MakeString("{dazi_panel button_down 0 '' %d %d {keyboard_pad}}", kPadStart, kActionStart));
  Settle();
  EXPECT_EQ(Screen(), "battle_list_screen");
  Tap(Leader(), kPadYellow);
  EXPECT_TRUE(RunUntil([] { return Screen() != "battle_list_screen"; }, 8));
  Settle();
  ASSERT_EQ(Screen(), "battle_news_screen");
  EXPECT_EQ(Text("dazi_no_news.lbl"), "The online service cannot be reached.");
}

TEST_F(Battles, FriendsMadeSinceTheLoginAreRankedAmongThem) {
  ASSERT_NO_FATAL_FAILURE(GoToList());
  Dideze::BackEndServer& server = *mBackEnd->operator->();
  const uint32_t bob = server.GetAccounts().Create("Bob;7", Dideze::RandomKey())->id;
  const uint32_t own = TheNet->GetServer()->GetPlayerID(0);
  ServersBattle(1).Record({.band = {1, 2, 3, 4}, .name = "Bobcats", .owner = bob, .score = 10});
  server.FindService<Dideze::FriendsService>()->Ask(own, bob);
  server.FindService<Dideze::FriendsService>()->Ask(bob, own);

  Press(Leader(), {kPadRed, kPadGreen});
  BeAnybody();
  ASSERT_EQ(Screen(), "battle_list_screen");
  ASSERT_TRUE(RunUntil(HasList));
  Ask({kPadGreen});
  EXPECT_EQ(Cell("friends.lst", 0, "name"), "Bobcats");
}

TEST_F(Battles, ALongRankingIsFetchedAsItScrollsAndKeepsItsPlaceOverAProfile) {
  ASSERT_NO_FATAL_FAILURE(GoToList());
  for (uint32_t i = 1; i <= 100; ++i) {
    ServersBattle(1).Record({{1, 1, 1, i}, MakeString("Band %d", i), "", 0, 6000 - i, 2, {}});
  }
  Ask({kPadGreen});
  Press(Leader(), {kPadUp, kPadGreen, kPadDown, kPadDown});
  Ask({kPadGreen});
  EXPECT_EQ(Text("band.lbl"), "Night Bus");
  Ask({kPadRed});
  EXPECT_EQ(TheUI->FocusComponent(), &List("overall.lst"));
  EXPECT_EQ(List("overall.lst").Selected(), 2);

  for (int i = 0; i < 70; ++i) Press(Leader(), {kPadDown});
  EXPECT_EQ(List("overall.lst").Selected(), 72);
  EXPECT_EQ(Cell("overall.lst", 72, "name"), "Band 68");
}

TEST_F(Battles, TheNewsTellsOnceWhoHasPassedTheBand) {
  ASSERT_NO_FATAL_FAILURE(GoToList());
  Owner().SetPendingBattleScore(1, 20'000, 4, Tour::ChosenDuvi()->Guid());
  ASSERT_TRUE(RunUntil([&] { return ServersBattle(1).NumRanked() == 6; }));
  RunSeconds(1);
  ServersBattle(1).Record({{1, 1, 1, 1}, "Upstarts", "", 0, 30'000, 4, {}});

  Press(Leader(), {kPadYellow});
  ASSERT_EQ(Screen(), "battle_news_screen");
  EXPECT_EQ(Cell("news.lst", 0, "headline"), "1 band has passed you in Opening Night");
  EXPECT_EQ(Cell("news.lst", 0, "body"), "You are 5th overall, with 6 days, 23 hours to go.");
  Look("battle_news");
  Press(Leader(), {kPadRed, kPadYellow});
  EXPECT_EQ(Cell("news.lst", 0, "headline"), "New battle: Unbroken");
}

TEST_F(Battles, RandomPressesStrandNobody) {
  constexpr JoypadButton kButtons[] = {kPadGreen, kPadGreen, kPadRed,  kPadYellow,
                                       kPadUp,    kPadDown,  kPadStart};
  constexpr int kRounds = 12;
  constexpr int kPressesPerRound = 40;
  ASSERT_NO_FATAL_FAILURE(GoToList());
  std::mt19937 random;
  for (int round = 0; round < kRounds; ++round) {
    SCOPED_TRACE(round);
    ASSERT_TRUE(RunUntil(HasList));
    Press(Leader(), {kPadGreen});
    for (int i = 0;
         i < kPressesPerRound && Screen() != "matchmaking_screen" && Screen() != "setup_screen";
         ++i) {
      Tap(Leader(), kButtons[random() % std::size(kButtons)]);
      RunFrames(random() % 8);
    }
    for (int i = 0; i < 8 && (Settle(), Screen() != "battle_list_screen"); ++i) {
      if (Script("{duvi_ui has_event}").Bool()) TakeNotice();
      const bool leadsToTheList =
          Screen() == "matchmaking_screen" || Screen() == "char_select_screen";
      Ask({leadsToTheList ? kPadGreen : kPadRed});
    }
    ASSERT_EQ(Screen(), "battle_list_screen");
  }
}

/// Starts at the list of the battles that duvi-backend itself offers.
class BattlesOfTheProgram : public Battles {
 protected:
  void SetUp() override {
    Battles::SetUp();
    TheNet->GetServer()->SetAddress(mProgram.Address());
    FoundBand();
    Script("{platform_mgr connect}");
    ASSERT_TRUE(Await([] { return TheNet->IsServerConnected(); }));
    Choose({"main_online", "main_battles", "battle_here"});
    Press(Leader(), {kPadGreen});
    BeAnybody();
    ASSERT_TRUE(Await(HasList));
  }
  void TearDown() override {
    Script("{orbhall force_logout}");
    EXPECT_TRUE(Await([] { return !TheNet->GetServer()->GetSecureConnectionClient(); }));
  }

  /// The back end keeps real time, so the frames must not outrun it.
  bool Await(const std::function<bool()>& done, float maxSeconds = 30) {
    return RunUntil([&] { return poll(nullptr, 0, 16), done(); }, maxSeconds);
  }

  BackEndProcess mProgram;
};

TEST_F(BattlesOfTheProgram, AreThoseOfItsConfiguration) {
  EXPECT_EQ(Cell("battles.lst", 2, "name"), "Headliners");
}

// It plays in real time, so it runs only on request.
TEST_F(BattlesOfTheProgram, DISABLED_ABandPlaysOneAndFindsItsRank) {
  const auto answered = [] { return Script("{dazi_panel can_cancel}").Bool(); };
  Press(Leader(), {kPadGreen});
  ASSERT_TRUE(Await(answered));
  Press(Leader(), {kPadGreen});
  ASSERT_TRUE(Await([] { return Screen() == "setup_screen"; }));
  Settle();
  AcceptSetup();
  const auto played = [this] {
    const Player* player = TheDuviUserMgr->GetDuviUser(0)->GetPlayer();
    if (player && Screen() == "game_screen") mPlayers.front().Play(*player);
    return Screen() == "results_screen";
  };
  ASSERT_TRUE(Await(played, 200));
  PlaySong();
  EXPECT_EQ(Text("verdict.lbl"), "You win!");
  Press(Leader(), {kPadGreen});
  EXPECT_TRUE(Await([] { return Text("mini_rank_overall.lbl") == "4th of 6"; }));
}

}  // namespace
