#include <poll.h>

#include "backend/BackEndServer.h"
#include "backend/services/ScoresService.h"
#include "e2e/menus/MenuTest.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/Locale.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "support/backend/BackEndProcess.h"
#include "support/backend/OwnPorts.h"

namespace {

constexpr int8_t kDrumRole = 3;

class Leaderboards : public MenuTest {
 protected:
  void LogIn() {
    UseOwnPorts();
    Script("{platform_mgr connect}");
    ASSERT_TRUE(RunUntil([] { return Orbhall->IsConnected(); }));
  }

  /// From the main menu, and back to it.
  void PlayASong() {
    GoToSongList();
    Press(Leader(), {kPadGreen});
    AcceptSetup();
    mSong = Song();
    PlayUntil("results_screen");
    Settle();
    mScore = Owner().GetSongHighScore(mSong.c_str(), kTrackDrum);
    ASSERT_GT(mScore, 0);
    GoToMainMenu();
  }

  void GoToMainMenu() {
    for (int i = 0; i < 6 && Screen() != "main_screen"; ++i) Press(Leader(), {kPadRed});
    ASSERT_EQ(Screen(), "main_screen");
  }

  void AwaitBoard() {
    ASSERT_EQ(Screen(), "board_screen");
    ASSERT_TRUE(RunUntil([] { return Script("{board_panel get is_ready}").Bool(); }));
  }

  static String Row(int row) {
    const auto text = [row](Symbol slot) { return TheLeaderboards->Text(row, row, slot); };
    return text("rank") + " " + text("name") + " " + text("score");
  }
  static String CursorRow() {
    return Row(Script("{with board_panel {board.lst selected_pos}}").Int());
  }

  String mSong;
  int mScore = 0;
};

TEST_F(Leaderboards, AScoreIsFoundAtItsRank) {
  Start();
  Arrive(kTrackDrum);
  LocalBackEnd backEnd;
  LogIn();
  PlayASong();
  // Twelve are better, and twelve worse.
  for (int rival = 1; rival <= 24; ++rival) {
    const auto* account =
        backEnd->GetAccounts().Create(MakeString("Rival %d;7", rival), Dideze::RandomKey());
    backEnd->FindService<Dideze::ScoresService>()->RecordPlayer(account->id, kDrumRole, mSong,
                                                                mScore + 1250 - 100 * rival);
  }

  Choose({"main_extras", "main_leaderboards"});
  Look("board_kind");
  Choose({"board_drum"});
  Press(Leader(), {kPadDown});
  Look("board_song");
  Press(Leader(), {kPadGreen});
  AwaitBoard();
  const String own = " Player " + LocalizeSeparatedInt(mScore);
  EXPECT_EQ(CursorRow(), "13" + own);
  EXPECT_EQ(Text("champion.lbl"), "Rival 1");
  Look("board");

  Press(Leader(), {kPadDown, kPadDown, kPadDown, kPadDown, kPadDown});
  EXPECT_THAT(CursorRow(), testing::StartsWith("18 Rival 17"));
  Press(Leader(), {kPadRight});
  EXPECT_THAT(CursorRow(), testing::StartsWith("1 Rival 1"));
  Press(Leader(), {kPadYellow});
  EXPECT_EQ(CursorRow(), "13" + own) << "Among friends";
  Press(Leader(), {kPadYellow});
  EXPECT_EQ(CursorRow(), "1" + own) << "On this machine";

  // The service goes while a page is asked for.
  Press(Leader(), {kPadYellow});
  backEnd.Kill();
  Press(Leader(), {kPadRight});
  ASSERT_TRUE(RunUntil([] { return !TheLeaderboards->IsOnline(); }, 40));
  AwaitBoard();
  EXPECT_EQ(CursorRow(), "1 Player 1 " + LocalizeSeparatedInt(mScore));
  Look("board_unreachable");
}

TEST_F(Leaderboards, AScoreEarnedOfflineReachesTheBackEndProgramInALaterRunAndStaysThere) {
  Start();
  Arrive(kTrackDrum);
  PlayASong();
  mPlayers.clear();
  Quit();

  const TempFolder data;
  BackEndProcess backEnd({"--data", data.Path()});
  Launch({"--width", "640", "--height", "360", "--server", backEnd.Address(), "--name", "Ann"});
  Game().SetDrawing(false);
  UseOwnPorts();
  // The back end keeps real time, so the frames must not outrun it.
  const auto paced = [this](auto done) {
    return RunUntil([&] { return poll(nullptr, 0, 16), done(); });
  };
  ASSERT_TRUE(paced([] { return Orbhall->IsConnected() && !Screen().empty(); }));
  Arrive(kTrackDrum);
  Settle();
  Choose({"main_extras", "main_leaderboards", "board_drum"});
  Press(Leader(), {kPadGreen});
  ASSERT_TRUE(paced([] { return Script("{board_panel get is_ready}").Bool(); }));
  EXPECT_TRUE(TheLeaderboards->IsOnline());
  EXPECT_EQ(CursorRow(), "1 Ann " + LocalizeSeparatedInt(mScore));

  // The game does not send again what has been accepted.
  Script("{server logout}");
  ASSERT_TRUE(paced([] { return !Orbhall->IsConnected(); }));
  backEnd.Kill();
  backEnd.StartAgain();
  Press(Leader(), {kPadRed});
  Script(MakeString("{server choose_address \"%s\"} {platform_mgr connect}", backEnd.Address()));
  ASSERT_TRUE(paced([] { return Orbhall->IsConnected(); }));
  Press(Leader(), {kPadGreen});
  ASSERT_TRUE(paced([] { return Script("{board_panel get is_ready}").Bool(); }));
  EXPECT_TRUE(TheLeaderboards->IsOnline());
  EXPECT_EQ(CursorRow(), "1 Ann " + LocalizeSeparatedInt(mScore));
}

TEST_F(Leaderboards, ATypedAddressAndNameServeTheNextRunFromItsFirstLogin) {
  BackEndProcess backEnd;
  const auto awaitLogin = [this] {
    UseOwnPorts();
    return RunUntil([] { return poll(nullptr, 0, 16), Orbhall->IsConnected(); });
  };
  Start();
  Arrive(kTrackDrum);
  UseOwnPorts();
  Choose({"main_online", "online_connection"});
  Script(MakeString("{server_address_screen text_entered \"%s\"}", backEnd.Address()));
  Settle();
  Script("{username_screen text_entered \"Cat\"}");
  ASSERT_TRUE(awaitLogin());
  Press(Leader(), {kPadRed});
  mPlayers.clear();
  Quit();

  Launch({"--width", "640", "--height", "360"});
  Game().SetDrawing(false);
  ASSERT_TRUE(awaitLogin());
  EXPECT_EQ(ThePlatformMgr->GetNameForLocalLB(0), "Cat");
}

TEST_F(Leaderboards, ABandGoesUpWithItsScoreAndItsRowOpensItsProfile) {
  Start();
  Arrive(kTrackDrum);
  LocalBackEnd backEnd;
  LogIn();
  Choose({"main_band", "main_bands"});
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen});
  GoToMainMenu();
  Press(Leader(), {kPadRed});
  PlayASong();
  const TourDuviLocal& band = *Owner().GetDuvi(0);
  ASSERT_GT(band.Fans(), 0);

  Choose({"main_extras", "main_leaderboards", "board_fans"});
  for (const char* filter : {"everybody", "friends", "local"}) {
    SCOPED_TRACE(filter);
    AwaitBoard();
    EXPECT_EQ(CursorRow(), "1 " + band.DuviName() + " " + LocalizeSeparatedInt(band.Fans()));
    const Leaderboard* board = TheLeaderboards->GetCurrentBoard();
    Press(Leader(), {kPadGreen});
    Settle();
    ASSERT_EQ(Screen(), "band_profile_screen");
    EXPECT_EQ(Text("band.lbl"), band.DuviName());
    EXPECT_THAT(Text("founded.lbl"), testing::HasSubstr(" by Player"));
    Look(MakeString("board_profile_%s", filter));
    Press(Leader(), {kPadRed});
    AwaitBoard();
    EXPECT_EQ(TheLeaderboards->GetCurrentBoard(), board) << "The place on it is lost";
    EXPECT_THAT(CursorRow(), testing::HasSubstr(band.DuviName()));
    Press(Leader(), {kPadYellow});
  }

  // The service takes its time over the next profile.
  AwaitBoard();
  Orbhall->InvalidateDuviProfile(band.Guid());
  backEnd.Kill();
  Press(Leader(), {kPadGreen});
  EXPECT_THAT(CursorRow(), testing::HasSubstr(band.DuviName()));
}

TEST_F(Leaderboards, ABandThatHasOnlyPlayedOfflineIsListedFromTheFirstLook) {
  Start();
  Arrive(kTrackDrum);
  Owner().AddNewDuvi(std::make_unique<TourDuviLocal>("Late", "neonvale"));
  TheTour->ChooseDuvi(Owner().GetDuvi(0));
  PlayASong();
  LocalBackEnd backEnd;
  UseOwnPorts();
  Choose({"main_extras", "main_leaderboards", "board_fans"});
  AwaitBoard();
  EXPECT_TRUE(TheLeaderboards->IsOnline());
  EXPECT_THAT(CursorRow(), testing::StartsWith("1 Late "));
}

TEST_F(Leaderboards, TheSaveScreenShowsWhatTheServiceHasNotAccepted) {
  Start();
  Arrive(kTrackDrum);
  LocalBackEnd backEnd;
  LogIn();
  Choose({"main_extras", "main_leaderboards"});
  for (const char* name : {"Tab\tOne", "Fine", "Tab\tTwo"}) {
    Owner().AddNewDuvi(std::make_unique<TourDuviLocal>(name));
  }
  Press(Leader(), {kPadRed});
  ASSERT_EQ(Screen(), "save_screen");
  EXPECT_THAT(Text("message.lbl"), testing::HasSubstr(" 2 "));
  Press(Leader(), {kPadGreen});
  EXPECT_THAT(Text("message.lbl"), testing::HasSubstr("One"));
  Look("upload_error");
  Press(Leader(), {kPadGreen});
  EXPECT_THAT(Text("message.lbl"), testing::HasSubstr("Two"));
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "main_screen");
  EXPECT_TRUE(Owner().GetDuvi(0)->IsNameUnchecked());
  EXPECT_FALSE(Owner().GetDuvi(1)->IsNameUnchecked());
  EXPECT_FALSE(Owner().IsUnsaved());
}

TEST_F(Leaderboards, ANameOrMottoThatTheServiceDoesNotAllowIsRefusedAsItIsGiven) {
  Start();
  Arrive(kTrackDrum);
  LocalBackEnd backEnd;
  LogIn();
  const auto submit = [this](const char* text) {
    Script(MakeString("{text_entry_panel offer \"%s\" 20} {text_entry_panel refresh}", text));
    Press(Leader(), {kPadGreen});
  };
  const auto enter = [&](const char* text) {
    submit(text);
    ASSERT_TRUE(RunUntil([] { return !Script("{text_entry_panel get is_verifying}").Bool(); }));
    Settle();
  };
  const auto expectRefusal = [&](const char* screen) {
    enter("Tab\tOne");
    EXPECT_EQ(Screen(), screen);
    EXPECT_EQ(Text("problem.lbl"), "The online service does not allow that.");
  };
  Choose({"main_band", "main_bands"});
  Press(Leader(), {kPadGreen});
  expectRefusal("band_create_screen");
  Look("name_refused");
  EXPECT_EQ(Owner().NumBands(), 0);
  enter("Us");
  ASSERT_EQ(Screen(), "band_logo_screen");
  Press(Leader(), {kPadGreen});
  const TourDuviLocal& band = *Owner().GetDuvi(0);

  Choose({"band_rename"});
  expectRefusal("band_rename_screen");
  Press(Leader(), {kPadRed});
  EXPECT_EQ(band.DuviName(), "Us");
  EXPECT_FALSE(band.IsNameUnchecked()) << "The name that it keeps was accepted";
  Choose({"band_motto"});
  expectRefusal("band_motto_screen");
  enter("Loud");
  EXPECT_EQ(band.GetMotto(), "Loud");

  // The service does not answer any more, and then the player has had enough of waiting.
  Choose({"band_rename"});
  backEnd.Kill();
  submit("Them");
  EXPECT_EQ(Text("hint.lbl"), "Asking the online service...");
  Look("name_verifying");
  Press(Leader(), {kPadGreen, kPadUp, kPadRed});
  RunSeconds(20);
  EXPECT_EQ(Screen(), "band_menu_screen");
  EXPECT_EQ(band.DuviName(), "Us");
  Choose({"band_rename"});
  enter("Them");
  EXPECT_EQ(Screen(), "band_menu_screen");
  EXPECT_EQ(band.DuviName(), "Them");
}

TEST_F(Leaderboards, ACharactersNewNameIsAcceptedAtOnceAndStaysSo) {
  Start();
  Arrive(kTrackDrum);
  LocalBackEnd backEnd;
  LogIn();
  Choose({"main_band", "main_char_create", "char_female", "char_finish"});
  const auto submit = [this] {
    Press(Leader(), {kPadGreen});
    ASSERT_TRUE(RunUntil([] { return Screen() == "char_menu_screen"; }));
    Settle();
  };
  submit();
  const TourCharLocal& own = *Owner().GetAllChars().front();
  EXPECT_FALSE(own.IsNameUnchecked());
  Choose({"char_rename"});
  Script("{text_entry_panel offer \"Bo\" 16}");
  submit();
  EXPECT_EQ(own.CharName(), "Bo");
  EXPECT_FALSE(own.IsNameUnchecked());
  Press(Leader(), {kPadRed});
  ASSERT_EQ(Screen(), "char_list_screen");
  EXPECT_FALSE(own.IsNameUnchecked());
}

TEST_F(Leaderboards, TheSaveScreenDoesNotLeaveInTheMiddleOfAnUpload) {
  Start();
  Arrive(kTrackDrum);
  LocalBackEnd backEnd;
  LogIn();
  Owner().AddNewDuvi(std::make_unique<TourDuviLocal>("Fine"));
  const auto& screen = *ObjectDir::sMainDir->Find<SaveScreen>("save_screen");
  Script(MakeString("{save_screen saveload_init %d} {ui push_screen save_screen}",
                    SaveScreen::kUploadAndSave));
  ASSERT_TRUE(RunUntil([&] { return screen.GetState() == SaveScreen::kUploading; }));
  backEnd.Kill();
  Script("{ui pop_screen}");
  RunSeconds(1);
  EXPECT_EQ(screen.GetState(), SaveScreen::kExiting);
  EXPECT_TRUE(RunUntil([&] { return screen.GetState() == SaveScreen::kIdle; }));
}

}  // namespace
