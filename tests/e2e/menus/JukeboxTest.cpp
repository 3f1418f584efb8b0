#include "e2e/menus/MenuTest.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/player/Player.h"

namespace {

class JukeboxMenus : public MenuTest, public testing::WithParamInterface<TrackType> {
 protected:
  static const Player& Listener() { return *TheDuviUserMgr->GetDuviUser(0)->GetPlayer(); }
};

TEST_P(JukeboxMenus, ASetPlaysByItselfAndLeavesNoScoreAndNoAutoplay) {
  Start();
  Arrive(GetParam()).SetIdle(true);
  Choose({"main_extras", "main_jukebox"});
  Press(Leader(), {kPadGreen, kPadUp, kPadUp, kPadGreen});
  Press(Leader(), {kPadDown, kPadGreen, kPadGreen, kPadUp, kPadGreen});
  ASSERT_EQ(Screen(), "jukebox_screen");
  EXPECT_TRUE(Listener().IsAutoplay());
  const String first = Song();

  Press(Leader(), {kPadGreen});
  PlayUntil("jukebox_screen");
  EXPECT_NE(Song(), first);
  RunSeconds(20);
  Look("jukebox");
  PlayUntil("song_select_screen");
  EXPECT_FALSE(Script("{save_screen is_reason_to_autosave}").Bool());

  Press(Leader(), {kPadRed, kPadRed, kPadRed});
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  EXPECT_FALSE(Listener().IsAutoplay());
}

INSTANTIATE_TEST_SUITE_P(Menus, JukeboxMenus,
                         testing::Values(kTrackGuitar, kTrackDrum, kTrackVocals));

}  // namespace
