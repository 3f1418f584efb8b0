// Controllers as people own them, each worked by its own buttons, and what the keyboard does for
// them.

#include <map>

#include "e2e/menus/MenuTest.h"
#include "engine/os/input/Joypad.h"
#include "game/band/users/DuviUserMgr.h"
#include "platform/input/VirtualDevice.h"

namespace {

using platform::VirtualDevice;
using Buttons = std::map<JoypadButton, const char*>;

const Buttons kPlainButtons{{kPadGreen, "button1"},  {kPadRed, "button2"},
                            {kPadYellow, "button3"}, {kPadBlue, "button0"},
                            {kPadOrange, "button4"}, {kPadDown, "hat_down"}};
const Buttons kStandardButtons{{kPadGreen, "a"},
                               {kPadRed, "b"},
                               {kPadYellow, "y"},
                               {kPadBlue, "x"},
                               {kPadOrange, "leftshoulder"},
                               {kPadDown, "dpdown"}};

struct Kind {
  const char* name;
  TrackType part;
  const Buttons& buttons;
  std::optional<int> numButtons;
};

const Kind kKinds[] = {
    {"USB Guitar", kTrackGuitar, kPlainButtons, 13},
    {"USB Drum Kit", kTrackDrum, kPlainButtons, 13},
    {"Console Guitar", kTrackGuitar, kStandardButtons, {}},
    {"Console Drum Kit", kTrackDrum, kStandardButtons, {}},
    {"Gamepad", kTrackVocals, kStandardButtons, {}},
};

/// The keyboard, and one controller that is taken for a real one.
class Controllers : public MenuTest {
 protected:
  ~Controllers() override { mPlayers.clear(); }

  void Plug(const Kind& kind) {
    mKind = &kind;
    mDevice.emplace(kind.name, kind.numButtons);
    RunFrames(2);
  }
  void Hold(JoypadButton button, bool held) {
    if (mDevice) mDevice->Set(mKind->buttons.at(button), held);
  }
  void Confirm() {
    for (const bool held : {true, false}) {
      Hold(kPadGreen, held);
      RunFrames(1);
    }
    Settle();
  }

  /// From the title into the first song.
  void PlayWith(const Kind& kind) {
    Start(true);
    Plug(kind);
    mPlayers.emplace_back(kind.part,
                          [this](JoypadButton button, bool held) { Hold(button, held); });
    RunSeconds(1);  // A microphone takes a moment to be found.
    for (int presses = 0; Screen() != "game_screen" && presses < 10; ++presses) Confirm();
    ASSERT_EQ(Screen(), "game_screen");
  }

  std::optional<VirtualDevice> mDevice;
  const Kind* mKind = nullptr;
};

class EachController : public Controllers, public testing::WithParamInterface<Kind> {};

TEST_P(EachController, PlaysFromTheTitleToTheResults) {
  PlayWith(GetParam());
  PlayUntil("results_screen");
  EXPECT_EQ(Text("card0/percent.lbl"), "100%");
  mDevice.reset();
}

INSTANTIATE_TEST_SUITE_P(, EachController, testing::ValuesIn(kKinds),
                         [](const auto& test) { return std::to_string(test.index); });

TEST_F(Controllers, AGuitarThatIsLostInASongPlaysOnAfterTheKeyboardHasAnswered) {
  PlayWith(kKinds[0]);
  PlayUntil("game_screen");
  RunSeconds(3);
  mDevice.reset();
  Settle();
  ASSERT_EQ(Script("{duvi_ui current_event}").Sym(), "pad_lost");
  Look("guitar_lost");
  EXPECT_TRUE(Script("{with helpbar {confirm.grp showing}}").Bool());
  RunSeconds(1);
  Key("Return");
  EXPECT_FALSE(Script("{duvi_ui has_event}").Bool());
  ASSERT_EQ(Screen(), "pause_screen");
  Key("Return");
  PlayUntil("game_screen");
  RunSeconds(1);

  Plug(kKinds[0]);
  EXPECT_EQ(JoypadGetUsersPadNum(0), 0);
  EXPECT_NE(JoypadKeyboardPad(), 0);
  EXPECT_FALSE(Script("{duvi_ui has_event}").Bool());
  EXPECT_EQ(Screen(), "game_screen");
  PlayUntil("results_screen");
  mDevice.reset();
}

TEST_F(Controllers, AGuitaristSeesTheButtonsOfTheGuitarWhileTheSongLoads) {
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  Press(Leader(), {kPadGreen, kPadGreen});
  Leader().Tap(kPadGreen);
  ASSERT_TRUE(RunUntil([] { return Screen() == "loading_screen"; }));
  Look("loading_guitar");
  EXPECT_TRUE(
      Script("{with loading_panel {&& {pad_guitar showing} {! {keys_guitar showing}}}}").Bool());
}

TEST_F(Controllers, TheKeyboardPausesForABandOfFourThatHasTakenItsPlace) {
  Start(true);
  Key("Return");
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackGuitar, kTrackVocals}) Arrive(part);
  RunSeconds(1);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  ASSERT_EQ(JoypadGetUserFromPadNum(JoypadKeyboardPad()), JoypadData::kNonUser);
  RunSeconds(2);
  Key("Escape");
  EXPECT_EQ(Screen(), "pause_screen");
  Keys({"Up", "Return"});
  EXPECT_EQ(Screen(), "song_select_screen");
}

TEST_F(Controllers, ASongWaitsWhileItsPlayersKeysGoToAnotherWindow) {
  PlayWith(kKinds[0]);
  platform::SimulateFocus(false);
  RunSeconds(1);
  EXPECT_EQ(Screen(), "game_screen") << "though only the guitar is played";
  platform::SimulateFocus(true);
  mDevice.reset();
  Quit();

  Start(true);
  Keys({"Return", "Return", "Return", "Return", "Return", "Return"});
  platform::SimulateFocus(false);
  Key("Return");
  RunSeconds(2);
  EXPECT_EQ(Screen(), "pause_screen") << "if the window was left while the song was loading";
  platform::SimulateFocus(true);
  Key("Return");
  RunSeconds(5);
  EXPECT_EQ(Screen(), "game_screen");
}

TEST_F(Controllers, TheKeyboardLeadsWhereverNobodyPlaysOnIt) {
  Start(true);
  Arrive(kTrackDrum);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  RunSeconds(3);
  Key("Escape");
  ASSERT_EQ(Screen(), "pause_screen");
  Keys({"Up", "Return"});
  ASSERT_EQ(Screen(), "song_select_screen");
  Keys({"Return", "Return", "Return"});
  ASSERT_EQ(Screen(), "game_screen");
  ASSERT_TRUE(RunUntil([] { return Screen() == "lose_screen"; }, 200));
  Key("Escape");
  ASSERT_EQ(Screen(), "song_select_screen");
  Key("Escape");
  ASSERT_EQ(Screen(), "matchmaking_screen");
  Key("Escape");
  EXPECT_EQ(Screen(), "main_screen");
}

}  // namespace
