#include "e2e/menus/MenuTest.h"
#include "engine/system/Locale.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "platform/machine/FileLock.h"
#include "platform/machine/Storage.h"

namespace {

class Saving : public MenuTest {
 protected:
  void Restart() {
    mPlayers.clear();
    Quit();
    Start();
    Arrive(kTrackGuitar);
  }
  void OpenSaveScreen(SaveScreen::Mode mode) {
    Script(MakeString("{save_screen saveload_init %d} {ui push_screen save_screen}", mode));
    Settle();
  }
  String SavePath() const { return mUserFolder.Path() + "/kstrova2.dat"; }
  String SaveFile() const { return platform::ReadWholeFile(SavePath()).value_or(""); }
};

TEST_F(Saving, AScoreAndAnOptionAreThereAfterARestart) {
  Restart();
  TheProfileMgr->SetCrowdVolume(3);
  GoToSongList();
  Press(Leader(), {kPadGreen, kPadGreen, kPadDown, kPadGreen});
  PlayUntil("results_screen");
  const int score = Script("{results_panel get score}").Int();
  ASSERT_GT(score, 0);

  Restart();
  EXPECT_EQ(Screen(), "title_screen");
  EXPECT_EQ(Owner().GetSongHighScore("papersatellites", kTrackNone), score);
  EXPECT_EQ(Script("{profile_mgr get_crowd_volume}").Int(), 3);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Script("{{user_mgr get_duvi_user 0} get_difficulty_sym}").Sym(), "hard");
}

TEST_F(Saving, WhoeverPlaysKeepsTheScore) {
  Start();
  Arrive(kTrackGuitar);
  VirtualPad& second = Arrive(kTrackDrum).Pad();
  Press(second, {kPadGreen, kPadGreen, kPadGreen, kPadGreen, kPadGreen, kPadGreen});
  PlayUntil("results_screen");
  EXPECT_GT(Owner().GetSongHighScore("papersatellites", kTrackDrum), 0);
}

TEST_F(Saving, ClosingTheGameSavesWhatHasChanged) {
  Restart();
  TheProfileMgr->SetCrowdVolume(3);
  Owner().RecordHighScore("slowneon", 3, 100);
  Restart();
  EXPECT_EQ(Script("{profile_mgr get_crowd_volume}"), 3);
  EXPECT_EQ(Owner().GetSongHighScore("slowneon", kTrackNone), 100);
}

TEST_F(Saving, GoesOnAfterTheSaveScreenWasLeftEarly) {
  Restart();
  OpenSaveScreen(SaveScreen::kManualSave);
  ASSERT_EQ(Screen(), "save_screen");
  Script("{band go_home}");
  Settle();
  TheProfileMgr->SetCrowdVolume(3);
  Choose({"main_options", "main_settings"});
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
  EXPECT_FALSE(TheProfileMgr->GlobalOptionsNeedsSave());
}

TEST_F(Saving, DemoModeStaysOfflineAndLeavesTheSavedGameAsItWas) {
  Restart();
  Owner().RecordHighScore("slowneon", 3, 100);
  Owner().SetLessonComplete("strumming");
  Choose({"main_options", "main_modifiers", "mod_demomode"});
  Press(Leader(), {kPadRed, kPadRed});
  Script("{server choose_address \"127.0.0.1:1\"}");
  Choose({"main_online", "online_connection"});
  EXPECT_EQ(Text("status.lbl"), Localize("login_barred"));
  Look("login_barred");
  Press(Leader(), {kPadRed, kPadRed});
  Choose({"main_extras", "main_leaderboards", "board_drum"});
  Press(Leader(), {kPadGreen});
  EXPECT_TRUE(RunUntil([] { return Text("status.lbl") == Localize("board_offline"); }, 5));
  Press(Leader(), {kPadRed, kPadRed, kPadRed, kPadRed});

  Owner().RecordHighScore("slowneon", 3, 900);
  Choose({"main_options", "main_modifiers", "mod_demomode"});
  TheProfileMgr->SetCrowdVolume(3);
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
  EXPECT_EQ(Owner().GetSaveState(), kSaveStateValid);
  EXPECT_EQ(Owner().GetSongHighScore("slowneon", kTrackNone), 100);
  EXPECT_TRUE(Owner().IsLessonComplete("strumming"));
}

TEST_F(Saving, ADamagedSaveIsKeptUntilThePlayerGivesItUp) {
  platform::WriteWholeFile(SavePath(), "cut short");
  Restart();
  EXPECT_EQ(Text("title.lbl"), "Save damaged");
  Look("save_damaged");

  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Text("title.lbl"), "Are you sure?");
  Press(Leader(), {kPadDown, kPadGreen});
  EXPECT_EQ(Text("title.lbl"), "Save damaged");
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen});
  ASSERT_EQ(Screen(), "title_screen");
  TheProfileMgr->SetCrowdVolume(3);
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "main_screen");
  EXPECT_EQ(SaveFile(), "cut short");

  Restart();
  Press(Leader(), {kPadDown, kPadGreen});
  EXPECT_EQ(Screen(), "title_screen");
  EXPECT_EQ(SaveFile().size(), 7'340'032u);
}

TEST_F(Saving, AFolderThatCannotBeWrittenToGivesAMessageAndAPlayableGame) {
  // Permissions do not stop root, so the place of the save's draft is taken instead.
  platform::MakeFolders(SavePath() + ".new/taken");
  Restart();
  EXPECT_EQ(Text("title.lbl"), "Could not save");
  EXPECT_THAT(Text("message.lbl"), testing::HasSubstr(mUserFolder.Path()));
  Look("save_failed");
  Press(Leader(), {kPadGreen, kPadGreen});
  GoToSongList();
}

TEST_F(Saving, ASecondGameSaysThatItSavesNothingAndLeavesTheFirstOnesSave) {
  Restart();
  Owner().RecordHighScore("slowneon", 3, 100);
  mPlayers.clear();
  Quit();
  const String saved = SaveFile();

  platform::FileLock first(mUserFolder.PathOf("in_use"));
  ASSERT_TRUE(first.Acquire());
  Restart();
  EXPECT_EQ(Text("title.lbl"), "Duvi is open already");
  Look("save_in_use");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "title_screen");
  EXPECT_EQ(Owner().GetSongHighScore("slowneon", kTrackNone), 100);
  Owner().RecordHighScore("slowneon", 3, 200);
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "main_screen");
  mPlayers.clear();
  Quit();
  EXPECT_TRUE(SaveFile() == saved);
}

TEST_F(Saving, ASaveThatFailsAsTheGameClosesIsToldToTheTerminal) {
  Restart();
  Owner().RecordHighScore("slowneon", 3, 100);
  platform::MakeFolders(SavePath() + ".new/taken");
  mPlayers.clear();
  testing::internal::CaptureStdout();
  Quit();
  EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr(mUserFolder.Path()));
}

TEST_F(Saving, ANewcomerIsPointedToALessonAndToCalibrationOnce) {
  Start(true);
  Key("Return");
  Look("first_time");
  for (const char* tip : {"first_time_guitar", "first_time_calibrate"}) {
    EXPECT_EQ(Text("tip.lbl"), Localize(tip));
    Choose({"main_options"});
    Key("Escape");
  }
  EXPECT_EQ(Text("tip.lbl"), "");

  Quit();
  Start(true);
  Key("Return");
  EXPECT_EQ(Text("tip.lbl"), "");
}

TEST_F(Saving, AManualSaveAsksBeforeItReplacesAndAManualLoadBeforeItDiscards) {
  Restart();
  Profile& profile = Owner();
  profile.RecordHighScore("slowneon", 3, 100);
  OpenSaveScreen(SaveScreen::kManualSave);
  EXPECT_EQ(Text("title.lbl"), Localize("save_exists_title"));
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "title_screen");

  profile.RecordHighScore("slowneon", 3, 200);
  OpenSaveScreen(SaveScreen::kManualLoad);
  EXPECT_EQ(Text("title.lbl"), Localize("save_unsaved_title"));
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "title_screen");
  EXPECT_EQ(profile.GetSongHighScore("slowneon", kTrackNone), 100);
}

TEST_F(Saving, TheControllerThatADialogIsLockedToIsAskedForWhenItGoes) {
  Restart();
  GoToSongList();
  Script("{input_mgr set_user {user_mgr get_duvi_user 0}}");
  OpenSaveScreen(SaveScreen::kManualSave);
  Script("{save_screen lock_to_current_user}");
  mPlayers.clear();
  RunFrames(2);
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "saveload_pad_lost");
}

TEST_F(Saving, ActivatingAProfileThatIsNotLoadedLoadsIt) {
  Restart();
  Profile& profile = *TheProfileMgr->GetProfileFromPad(0);
  profile.SetSaveState(kSaveStateNone);
  profile.Activate();
  ASSERT_TRUE(RunUntil([] { return Screen() == "save_screen"; }));
  EXPECT_TRUE(RunUntil([] { return Screen() == "title_screen"; }));
}

TEST_F(Saving, APressThatBringsALoadOnCountsOnceTheLoadIsOver) {
  Restart();
  Owner().SetSaveState(kSaveStateNone);
  Script("{title_screen profile_activated_msg 0 0 kPadGreen kActionConfirm}");
  ASSERT_TRUE(RunUntil([] { return Screen() == "save_screen"; }));
  EXPECT_TRUE(RunUntil([] { return Screen() == "main_screen"; }));
}

}  // namespace
