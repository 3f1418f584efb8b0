// What must hold wherever the players are.

#include <cstdlib>
#include <random>

#include "e2e/menus/MenuTest.h"
#include "game/play/session/Game.h"
#include "platform/machine/Storage.h"

namespace {

/// A place in the menus, and the first player's way there from the title.
struct Place {
  String name;
  String screen;
  /// The rows to choose, by their tokens.
  std::vector<String> rows;
  /// Then confirm, up, down and start, by their initials; 'p' plays the song and 'i' idles through
  /// it.
  String way;
};

const Place kPlaces[] = {
    {"Title", "title_screen", {}, ""},
    {"SaveDialog", "save_screen", {}, ""},
    {"Main", "main_screen", {}, "c"},
    {"Submenu", "main_screen", {"main_versus"}, ""},
    {"Controls", "controls_screen", {"main_options", "main_controls"}, ""},
    {"Modifiers", "modifiers_screen", {"main_options", "main_modifiers"}, ""},
    {"Options", "options_screen", {"main_options", "main_settings"}, ""},
    {"Bands", "band_select_screen", {"main_band", "main_bands"}, ""},
    {"BandName", "band_create_screen", {"main_band", "main_bands"}, "c"},
    {"BandProfile", "band_profile_screen", {"main_band", "main_bands"}, "cccc"},
    {"BoardSongs", "board_song_screen", {"main_extras", "main_leaderboards"}, "c"},
    {"Board", "board_screen", {"main_extras", "main_leaderboards"}, "cc"},
    {"Creator", "charcreator_gender_screen", {"main_band", "main_char_create"}, ""},
    {"CreatorColor", "outfit_color_screen", {"main_band", "main_char_create"}, "ccdcc"},
    {"CreatorLooks", "looks_screen", {"main_band", "main_char_create"}, "cdc"},
    {"CharMenu", "char_menu_screen", {"main_band", "main_char_create"}, "cucc"},
    {"Shop", "shop_screen", {"main_band", "main_char_create"}, "cuccdcdc"},
    {"JukeboxBands", "jukebox_bands_screen", {"main_extras", "main_jukebox"}, ""},
    {"Jukebox", "jukebox_screen", {"main_extras", "main_jukebox"}, "cc"},
    {"Movie", "movie_screen", {"main_extras", "main_movie"}, ""},
    {"Lesson", "drum_lesson_screen", {"main_training", "main_drum_lesson"}, "c"},
    {"LessonPause", "training_pause_screen", {"main_training", "main_drum_lesson"}, "cs"},
    {"DrumTrainer", "drum_trainer_screen", {"main_training", "main_drum_trainer"}, "cc"},
    {"PracticeSetup", "practice_setup_screen", {"main_training", "main_practice"}, "ccc"},
    {"PracticeSections", "practice_sections_screen", {"main_training", "main_practice"}, "cccdcdc"},
    {"Practice", "practice_screen", {"main_training", "main_practice"}, "cccc"},
    {"Lobby", "matchmaking_screen", {"main_play"}, ""},
    {"ServerAddress", "server_address_screen", {"main_online", "online_host_band"}, ""},
    {"SongList", "song_select_screen", {"main_play"}, "cc"},
    {"SetList", "song_select_screen", {"main_play"}, "ccuucc"},
    {"Setup", "setup_screen", {"main_play"}, "ccc"},
    {"Song", "game_screen", {"main_play"}, "cccc"},
    {"Pause", "pause_screen", {"main_play"}, "ccccs"},
    {"Resume", "resume_screen", {"main_play"}, "ccccsc"},
    {"Failure", "lose_screen", {"main_play"}, "cccci"},
    {"Results", "results_screen", {"main_play"}, "ccccp"},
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
    for (const String& row : GetParam().rows) Choose({row});
    for (const char step : GetParam().way) Take(step);
    ASSERT_EQ(Screen(), GetParam().screen);
  }

  /// Everybody backs out in turn, as the help bar tells them to.
  void ReturnToTitle() {
    constexpr size_t kMaxTries = 40;
    for (size_t tries = 0; tries < kMaxTries; ++tries) {
      Settle();
      if (Screen() == "title_screen") return;
      // A dialog takes no input until it has been drawn.
      if (Script("{duvi_ui has_event}").Bool()) Look("random_dialog");
      VirtualPad& pad = mPlayers[tries % mPlayers.size()].Pad();
      if (TheGame && !Screen().ends_with("pause_screen")) Press(pad, {kPadStart});
      if (Screen().ends_with("pause_screen")) Press(pad, {kPadUp, kPadGreen});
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
  // The presses may spell a back end's name, about which no name server is to be asked.
  setenv("RES_OPTIONS", "attempts:0", 1);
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
  EXPECT_EQ(Screen(), "title_screen") << Script("{duvi_ui current_event}").Str();
}

INSTANTIATE_TEST_SUITE_P(Menus, EachScreen, testing::ValuesIn(kPlaces),
                         testing::PrintToStringParamName());

}  // namespace
