#include "e2e/menus/MenuTest.h"
#include "game/meta/profile/ProfileMgr.h"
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
  String SavePath() const { return mUserFolder.Path() + "/kstrova2.dat"; }
  String SaveFile() const { return platform::ReadWholeFile(SavePath()).value_or(""); }
};

TEST_F(Saving, AScoreAndAnOptionAreThereAfterARestart) {
  Restart();
  TheProfileMgr->SetCrowdVolume(3);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  PlayUntil("results_screen");
  const int score = Script("{results_panel get score}").Int();
  ASSERT_GT(score, 0);

  Restart();
  EXPECT_EQ(Screen(), "title_screen");
  EXPECT_EQ(TheProfileMgr->GetProfileFromPad(0)->GetSongHighScore("papersatellites", kTrackNone),
            score);
  EXPECT_EQ(Script("{profile_mgr get_crowd_volume}").Int(), 3);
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
  Look("save_failed");
  Press(Leader(), {kPadGreen, kPadGreen});
  GoToSongList();
}

}  // namespace
