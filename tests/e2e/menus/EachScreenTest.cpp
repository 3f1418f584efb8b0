// What must hold wherever the players are.

#include <random>

#include "e2e/menus/MenuTest.h"
#include "platform/machine/Storage.h"

namespace {

/// A place in the menus, and the first player's way there from the title.
struct Place {
  String name;
  String screen;
  /// Confirm, up, down and start, by their initials; 'p' plays the song and 'i' idles through it.
  String way;
};

const Place kPlaces[] = {
    {"Title", "title_screen", ""},
    {"SaveDialog", "save_screen", ""},
    {"Main", "main_screen", "c"},
    {"Versus", "versus_screen", "cdc"},
    {"Controls", "controls_screen", "cddc"},
    {"Modifiers", "modifiers_screen", "cdddc"},
    {"Options", "options_screen", "cddddc"},
    {"Join", "join_screen", "cc"},
    {"SongList", "song_select_screen", "ccc"},
    {"SetList", "song_select_screen", "cccuucc"},
    {"Setup", "setup_screen", "cccc"},
    {"Song", "game_screen", "ccccc"},
    {"Pause", "pause_screen", "cccccs"},
    {"Resume", "resume_screen", "cccccsc"},
    {"Failure", "lose_screen", "ccccci"},
    {"Results", "results_screen", "cccccp"},
};

void PrintTo(const Place& place, std::ostream* out) { *out << place.name; }

class EachScreen : public MenuTest, public testing::WithParamInterface<Place> {
 protected:
  void GoThere() {
    if (GetParam().screen == "save_screen") {
      platform::WriteWholeFile(mUserFolder.PathOf("kstrova2.dat"), "cut short");
    }
    Start();
    Arrive(kTrackDrum);
    for (const char step : GetParam().way) Take(step);
    ASSERT_EQ(Screen(), GetParam().screen);
  }

  /// Everybody backs out in turn, as the help bar tells them to.
  void ReturnToTitle() {
    constexpr size_t kMaxTries = 40;
    for (size_t tries = 0; tries < kMaxTries; ++tries) {
      Settle();
      if (Screen() == "title_screen") return;
      VirtualPad& pad = mPlayers[tries % mPlayers.size()].Pad();
      if (Screen() == "game_screen") Press(pad, {kPadStart});
      if (Screen() == "pause_screen") Press(pad, {kPadUp, kPadGreen});
      Press(pad, {Screen() == "save_screen" ? kPadGreen : kPadRed});
    }
  }

 private:
  void Take(char step) {
    switch (step) {
      case 'c':
        return Press(Leader(), {kPadGreen});
      case 'u':
        return Press(Leader(), {kPadUp});
      case 'd':
        return Press(Leader(), {kPadDown});
      case 's':
        return Press(Leader(), {kPadStart});
      default:
        mPlayers.front().SetIdle(step == 'i');
        PlayUntil(GetParam().screen);
        Settle();
    }
  }
};

TEST_P(EachScreen, CanBeClosedAtRest) {
  ASSERT_NO_FATAL_FAILURE(GoThere());
  mPlayers.clear();
  Quit();
}

TEST_P(EachScreen, CanBeClosedRightAfterAPress) {
  ASSERT_NO_FATAL_FAILURE(GoThere());
  Tap(Leader(), Screen() == "game_screen" ? kPadStart : kPadGreen);
  mPlayers.clear();
  Quit();
}

TEST_P(EachScreen, AMinuteOfRandomPressesStrandsNobody) {
  constexpr JoypadButton kButtons[] = {kPadGreen, kPadGreen, kPadGreen, kPadRed,   kPadYellow,
                                       kPadUp,    kPadDown,  kPadLeft,  kPadRight, kPadStart};
  constexpr int kTapFrames = 2;
  ASSERT_NO_FATAL_FAILURE(GoThere());
  Arrive(kTrackGuitar);
  Arrive(kTrackGuitar);

  std::seed_seq seed(GetParam().name.begin(), GetParam().name.end());
  std::mt19937 random(seed);
  for (int frames = 60 * App::kFramesPerSecond; frames > 0;) {
    VirtualPad& pad = mPlayers[random() % mPlayers.size()].Pad();
    Tap(pad, kButtons[random() % std::size(kButtons)]);
    const int rest = random() % 8;
    RunFrames(rest);
    frames -= kTapFrames + rest;
  }

  ReturnToTitle();
  EXPECT_EQ(Screen(), "title_screen");
}

INSTANTIATE_TEST_SUITE_P(Menus, EachScreen, testing::ValuesIn(kPlaces),
                         testing::PrintToStringParamName());

}  // namespace
