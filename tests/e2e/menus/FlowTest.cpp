#include <filesystem>

#include "e2e/menus/MenuTest.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/ListElement.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/profile/Profile.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/player/Player.h"
#include "game/play/song/SongDB.h"
#include "platform/input/VirtualDevice.h"
#include "platform/machine/Storage.h"

namespace {

using testing::HasSubstr;

constexpr float kCountSeconds = 1.5f;

testing::Matcher<Picture::Color> IsFocusColor() { return IsColor(255, 197, 61); }
float SongMs() { return EngineTest::Script("{beatmatch get_song_ms}").Float(); }

class Menus : public MenuTest {
 protected:
  /// Takes the first two players from the title into a song.
  void StartDuel(std::string_view mode) {
    Choose({"main_versus", mode});
    Press(mPlayers[1].Pad(), {kPadGreen, kPadGreen});
    BeAnybody();
    Press(Leader(), {kPadGreen});
    AcceptSetup();
  }
};

TEST_F(Menus, TheKeyboardAloneGoesFromTheTitleThroughASongAndBack) {
  Start(true);
  Look("title");
  Key("Return");
  ASSERT_EQ(Screen(), "main_screen");
  EXPECT_THAT(Look("main").At(0.3f, 0.36f), IsFocusColor());

  Key("Return");
  Key("F2");
  EXPECT_EQ(Text("slot1/name.lbl"), "Player 1");
  EXPECT_EQ(Text("slot0/name.lbl"), "");
  Key("F1");
  Look("join");
  Key("Return");
  ASSERT_EQ(Screen(), "char_select_screen");
  Look("char_select_first");
  Key("Return");
  ASSERT_EQ(Screen(), "song_select_screen");
  EXPECT_EQ(Text("title.lbl"), "Paper Satellites");
  Look("song_select");
  Key("PageDown");
  EXPECT_EQ(Text("title.lbl"), "Solid");
  Look("song_select_group");
  for (const char* key : {"PageUp", "Right", "Left"}) Key(key);
  EXPECT_EQ(Text("title.lbl"), "Warm-up");
  Key("Down");

  Key("Return");
  Look("setup_part");
  Key("Return");
  Key("Down");
  Look("setup_difficulty");
  platform::SimulateKey("Return", true);
  RunFrames(1);
  platform::SimulateKey("Return", false);
  Game().SetDrawing(true);  // The band poses for the first picture only.
  ASSERT_TRUE(RunUntil([] { return Screen() == "loading_screen"; }));
  RunFrames(2);
  EXPECT_TRUE(Script("{with photo_panel {&& {exists guitar} {exists drum}}}").Bool());
  Look("loading");
  EXPECT_NE(Text("tip.lbl"), "");
  PlayUntil("game_screen");
  EXPECT_EQ(Script("{{user_mgr get_duvi_user 0} get_difficulty_sym}").Sym(), "hard");

  RunSeconds(8);
  Look("game");
  Key("Right");
  Look("game_effect");
  ObjectDir* tracks = ObjectDir::sMainDir->Find<UIPanel>("track_panel")->LoadedDir();
  const auto* effect = tracks->Find<UIComponent>("guitar_effects/guitar_fx_0.lbl");
  EXPECT_EQ(effect->GetState(), UIComponent::kFocused);
  Key("Escape");
  ASSERT_EQ(Screen(), "pause_screen");
  Look("pause");
  Key("Escape");
  Look("resume");

  PlayUntil("lose_screen");
  RunSeconds(kCountSeconds);
  Look("lose");
  Key("Down");
  Key("Return");
  EXPECT_EQ(Screen(), "game_screen") << "on the same stage";
  PlayUntil("results_screen");
  Key("Return");
  EXPECT_EQ(Screen(), "song_select_screen");

  for (const char* screen : {"matchmaking_screen", "main_screen", "title_screen"}) {
    Key("Escape");
    EXPECT_EQ(Screen(), screen);
  }
}

class EachInstrument : public MenuTest, public testing::WithParamInterface<TrackType> {};

TEST_P(EachInstrument, PlaysFromTheTitleToItsResults) {
  Start();
  Arrive(GetParam());
  GoToSongList();
  Press(Leader(), {kPadGreen});
  if (GetParam() == kTrackBass) Press(Leader(), {kPadDown});
  AcceptSetup();
  EXPECT_EQ(Script("{{user_mgr get_duvi_user 0} get_track_type}").Int(), GetParam());
  Owner().RecordHighScore("papersatellites", 5, 9'999'999);  // Made in a band.
  PlayUntil("results_screen");
  RunSeconds(kCountSeconds);
  EXPECT_EQ(Text("card0/percent.lbl"), "100%");
  EXPECT_TRUE(Script("{results_panel get is_best}").Bool());
  EXPECT_TRUE(Script("{world_panel is_up}").Bool()) << "The band celebrates behind them";
  Look(MakeString("results_%d", GetParam()));
}

INSTANTIATE_TEST_SUITE_P(Menus, EachInstrument,
                         testing::Values(kTrackGuitar, kTrackBass, kTrackDrum, kTrackVocals));

TEST_F(Menus, PagesSlideWithoutAJumpAndWithTheMarkOnTheirRow) {
  constexpr float kLongestStep = 500;
  Start(true);
  Keys({"Return", "Down", "Down"});
  const auto part = [](const char* name) {
    return TheUI->FocusPanel()->LoadedDir()->Find<RndTransformable>(name)->WorldXfm().v;
  };
  platform::SimulateKey("Return", true);
  const auto comesIn = [&] {
    const String focus = TheUI->FocusComponent()->Name();
    EXPECT_NEAR(part("DuviHighlight.hlit").z, part(focus.c_str()).z, 1);
    return focus == "row0.btn" && part("page.trans").x < 700;
  };
  ASSERT_TRUE(RunUntil(comesIn, 2));
  platform::SimulateKey("Return", false);

  platform::SimulateKey("Escape", true);
  for (float x = part("page.trans").x; x < 1400;) {
    RunFrames(1);
    const float last = std::exchange(x, part("page.trans").x);
    ASSERT_LT(std::abs(x - last), kLongestStep);
  }
  platform::SimulateKey("Escape", false);
}

TEST_F(Menus, ABandOfFourPlaysTogether) {
  Start();
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackVocals, kTrackBass}) Arrive(part);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  Press(mPlayers[1].Pad(), {kPadGreen});
  Look("setup_band");
  AcceptSetup();
  PlayUntil("results_screen");
  RunSeconds(kCountSeconds);
  EXPECT_EQ(Text("card0/part.lbl"), "Guitar");
  EXPECT_EQ(Text("card3/part.lbl"), "Bass");
  Look("results_band");
}

TEST_F(Menus, EachPlayersStyleReachesTheirTrack) {
  Start();
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackVocals}) Arrive(part);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  for (const int player : {0, 2}) Press(mPlayers[player].Pad(), {kPadYellow});
  EXPECT_EQ(Text("slot0/style.lbl"), "Left-handed");
  EXPECT_EQ(Text("slot1/style.lbl"), "Right-handed");
  Look("setup_styles");
  AcceptSetup();
  const auto options = [](int user) {
    return TheDuviUserMgr->GetDuviUser(user)->GetGameplayOptions();
  };
  EXPECT_TRUE(options(0)->GetLefty());
  EXPECT_FALSE(options(1)->GetLefty());
  EXPECT_EQ(options(2)->GetVocalStyle(), kVocalStyleStatic);
  RunSeconds(18);
  Look("game_styles");
}

TEST_F(Menus, ASecondDrummerFindsNoPlace) {
  Start();
  Arrive(kTrackDrum);
  Arrive(kTrackDrum);
  GoToSongList();
  EXPECT_EQ(Script("{gamecfg get_num_participants}").Int(), 1);
}

TEST_F(Menus, ADuelNeedsTwoOfAKindAndNamesItsWinner) {
  Start();
  Arrive(kTrackGuitar).SetIdle(true);
  VirtualPad& rival = Arrive(kTrackGuitar).Pad();
  Choose({"main_versus"});
  Look("versus");
  Press(Leader(), {kPadGreen, kPadGreen});
  EXPECT_EQ(Screen(), "matchmaking_screen");
  Look("join_duel");
  Press(rival, {kPadGreen, kPadGreen});
  BeAnybody();
  Press(rival, {kPadGreen});
  AcceptSetup();
  PlayUntil("results_screen");
  RunSeconds(kCountSeconds);
  EXPECT_EQ(Text("score.lbl"), "Player 2 wins");
  Look("results_duel");
}

TEST_F(Menus, ATugOfWarGoesToWhoeverPlays) {
  Start();
  Arrive(kTrackDrum);
  Arrive(kTrackDrum).SetIdle(true);
  StartDuel("tug_of_war");
  EXPECT_TRUE(Script("{gamemode get max_delta}").Bool());
  RunSeconds(20);  // The first player's turn.
  Look("game_tug_of_war");
  PlayUntil("results_screen");
  EXPECT_EQ(Text("score.lbl"), "Player 1 wins");
}

TEST_F(Menus, AVocalDuelGoesToWhoeverSingsInTune) {
  Start();
  Arrive(kTrackVocals).SetDetune(6);
  Arrive(kTrackVocals);
  StartDuel("score_duel");
  RunSeconds(8);
  Look("game_vocal_duel");
  PlayUntil("results_screen");
  EXPECT_EQ(Text("score.lbl"), "Player 2 wins");
}

TEST_F(Menus, ASetListPlaysItsSongsInOrder) {
  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  Press(Leader(), {kPadUp, kPadUp, kPadGreen});
  Press(Leader(), {kPadGreen, kPadRed});  // Taken back.
  Press(Leader(), {kPadDown, kPadGreen});
  EXPECT_EQ(Text("title.lbl"), "Iron Weather") << "The choice goes on from there";
  Press(Leader(), {kPadUp, kPadGreen});
  Look("set_list");
  Press(Leader(), {kPadUp, kPadGreen});
  // It is still there after a step back, and after its first song has been given up.
  Press(Leader(), {kPadRed, kPadUp, kPadGreen});
  AcceptSetup();
  Press(Leader(), {kPadStart, kPadUp, kPadGreen});
  ASSERT_EQ(Screen(), "song_select_screen");
  Look("set_list_again");
  Press(Leader(), {kPadUp, kPadGreen});
  AcceptSetup();
  EXPECT_EQ(Song(), "slowneon");
  PlayUntil("results_screen");
  EXPECT_THAT(Text("artist.lbl"), HasSubstr("song 1 of 2"));
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Song(), "papersatellites");
  PlayUntil("results_screen");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "song_select_screen");
  EXPECT_EQ(Script("{meta_performer num_songs}"), 0);
  for (int draw = 0; draw < 20; ++draw) {
    EXPECT_NE(Script("{song_mgr get_random_song}"), Symbol("papersatellites"));
  }
}

TEST_F(Menus, ALongListStaysWhereItIsWhileASetIsChosen) {
  String songs;
  for (int song = 0; song < 12; ++song) {
    songs += MakeString(R"((more%d (format 2) (name "More") (artist "Many") (master 1) (genre rock)
      (year_released 2026) (bank "sfx/song_bank.vesk") (anim_tempo 32) (song_scroll_speed 2300)
      (rank (duvi 1) (guitar 1) (bass 1) (drum 1) (vocals 1))
      (song (name "songs/more") (midi_file "songs/more.mid") (tracks ((guitar 0)))
        (pans (0)) (vols (0)) (cores (-1)))))",
                        song);
  }
  mUserFolder.Write("packs/many/songs/songs.dta", songs);
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  Press(Leader(), {kPadUp, kPadUp, kPadGreen});
  for (int row = 0; row < 10; ++row) Press(Leader(), {kPadDown});
  Press(Leader(), {kPadUp, kPadUp, kPadUp});
  const auto firstShowing = [] {
    return Script("{with song_select_panel {songs.lst first_showing}}").Int();
  };
  const int before = firstShowing();
  EXPECT_GT(before, 0);
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(firstShowing(), before);
}

TEST_F(Menus, EverySortKeepsTheHighlightedSong) {
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  const String first = Text("sort.lbl");
  do {
    Press(Leader(), {kPadYellow});
    EXPECT_EQ(Text("title.lbl"), "Paper Satellites") << Text("sort.lbl");
  } while (Text("sort.lbl") != first);
}

TEST_F(Menus, PauseHoldsTheSongAndRestartsOrLeavesIt) {
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  Press(Leader(), {kPadRight, kPadGreen});
  AcceptSetup();
  RunSeconds(5);
  Press(Leader(), {kPadStart});
  const float pausedAt = SongMs();
  RunSeconds(2);
  EXPECT_EQ(SongMs(), pausedAt);
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(SongMs(), pausedAt) << "It counts down first";
  PlayUntil("game_screen");
  RunSeconds(1);
  EXPECT_GT(SongMs(), pausedAt);

  Press(Leader(), {kPadStart, kPadDown, kPadGreen});
  EXPECT_EQ(Screen(), "game_screen");
  EXPECT_LT(SongMs(), pausedAt);

  Press(Leader(), {kPadStart, kPadUp, kPadGreen});
  ASSERT_EQ(Screen(), "song_select_screen");
  EXPECT_EQ(Text("title.lbl"), "Solid") << "The group that was chosen";
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  PlayUntil("results_screen");
}

TEST_F(Menus, ABandMatesNextNotesAnswerNoPageOverTheSong) {
  Start();
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackDrum}) Arrive(part);
  VirtualPad& mate = mPlayers[1].Pad();
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  RunSeconds(3);
  const auto drumOn = [&] {
    for (const JoypadButton drum : {kPadRed, kPadGreen, kPadRed}) {
      RunSeconds(0.2f);
      Tap(mate, drum);
    }
    RunFrames(10);
  };
  Press(Leader(), {kPadStart});
  drumOn();
  EXPECT_EQ(Screen(), "pause_screen");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "resume_screen");
  PlayUntil("game_screen");

  Leader().Set({});
  drumOn();
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "pad_lost");
  EXPECT_EQ(Screen(), "pause_screen");
  RunSeconds(1);
  Look("pad_lost");
  Press(mate, {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Menus, TheJukeboxPlaysForTheBandWhileItIsUp) {
  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  const Player& player = *TheDuviUserMgr->GetDuviUser(0)->GetPlayer();
  Script(
      "{new JukeboxPanel autoplay_panel} {new DuviScreen autoplay_screen (panels autoplay_panel)}");
  Script("{ui push_screen autoplay_screen}");
  Settle();
  EXPECT_TRUE(player.IsAutoplay());
  Script("{ui pop_screen}");
  Settle();
  EXPECT_FALSE(player.IsAutoplay());
}

TEST_F(Menus, APadPulledInMidSongPausesItUntilItIsBack) {
  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  RunSeconds(5);
  mPlayers.clear();
  Settle();
  EXPECT_EQ(Screen(), "pause_screen");
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "pad_lost");
  Arrive(kTrackDrum);
  RunSeconds(1);
  Look("pad_lost");
  Press(Leader(), {kPadGreen, kPadGreen});
  PlayUntil("results_screen");
}

TEST_F(Menus, AMicrophonePulledInMidSongPausesItButNeedNotComeBack) {
  Start();
  Bot& singer = Arrive(kTrackVocals);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  RunSeconds(5);
  ASSERT_EQ(Screen(), "game_screen");
  singer.UnplugMicrophone();
  RunSeconds(1);
  EXPECT_EQ(Screen(), "pause_screen");
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "mic_lost");
  Look("mic_lost");
  Press(Leader(), {kPadGreen, kPadGreen});
  PlayUntil("game_screen");
}

TEST_F(Menus, ADuelOfSingersNoticesThatOneOfTwoMicrophonesIsGone) {
  Start();
  Arrive(kTrackVocals);
  Bot& rival = Arrive(kTrackVocals);
  StartDuel("score_duel");
  RunSeconds(5);
  ASSERT_EQ(Screen(), "game_screen");
  rival.UnplugMicrophone();
  RunSeconds(1);
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "mic_lost");
}

TEST_F(Menus, ADuelOfSingersNamesTheOneWithoutAMicrophone) {
  Start();
  Arrive(kTrackVocals);
  Arrive(kTrackVocals).UnplugMicrophone();
  Choose({"main_versus", "score_duel"});
  Press(mPlayers[1].Pad(), {kPadGreen});
  Look("join_duel_no_mic");
  EXPECT_EQ(Text("slot0/status.lbl"), "No microphone found");
  EXPECT_EQ(Text("slot1/status.lbl"), "");
}

TEST_F(Menus, ASongWhoseFilesAreMissingLeadsBackToTheList) {
  mUserFolder.Write("packs/torn/songs/songs.dta", R"(
    (torn (format 2) (name "Torn") (artist "Nobody") (master 1) (genre rock) (year_released 2026)
      (bank "sfx/song_bank.vesk") (anim_tempo 32) (song_scroll_speed 2300)
      (rank (duvi 1) (drum 1)) (lacks (drum easy medium hard))
      (song (name "songs/torn") (midi_file "songs/torn.mid") (tracks ((drum 0)))
        (pans (0)) (vols (0)) (cores (-1)))))");
  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  EXPECT_EQ(Text("title.lbl"), "Torn");
  Press(Leader(), {kPadGreen, kPadGreen});
  EXPECT_EQ(Script("{{user_mgr get_duvi_user 0} get_difficulty_sym}").Sym(), "expert");
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "song_failed");
  Look("song_failed");
  Press(Leader(), {kPadGreen, kPadDown, kPadGreen});
  AcceptSetup();
}

TEST_F(Menus, AfterASongWhoseSoundIsDamagedTheChosenOnesPlay) {
  namespace fs = std::filesystem;
  const fs::path folder = mUserFolder.PathOf("packs/torn/songs/slowneon");
  fs::create_directories(folder);
  fs::copy(platform::DiscFolder() + "/songs/slowneon", folder, fs::copy_options::recursive);
  fs::resize_file(folder / "slowneon.mogg", 10000);
  String record = mUserFolder.Read("packs/torn/songs/slowneon/songs.dta");
  record.replace(record.find("slowneon"), 8, "torn");
  record.replace(record.find("Slow Neon"), 9, "Torn");
  mUserFolder.Write("packs/torn/songs/slowneon/songs.dta", record);

  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  const auto choose = [this](std::string_view title) {
    for (const JoypadButton way : {kPadUp, kPadDown}) {
      for (int row = 0; row < 6 && Text("title.lbl") != title; ++row) Press(Leader(), {way});
    }
    ASSERT_EQ(Text("title.lbl"), title);
    Press(Leader(), {kPadGreen});
  };
  choose("Torn");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "song_failed");
  EXPECT_EQ(mWarnings.Take("cannot be played"), 1);
  Look("song_damaged");
  Press(Leader(), {kPadGreen});

  std::vector<int> notes;
  for (const char* title : {"Paper Satellites", "Slow Neon"}) {
    choose(title);
    AcceptSetup();
    notes.push_back(TheSongDB->GetTotalGems(0));
    Press(Leader(), {kPadStart, kPadUp, kPadGreen});
    ASSERT_EQ(Screen(), "song_select_screen");
  }
  EXPECT_NE(notes.front(), notes.back());
  EXPECT_GT(mWarnings.Take("header is damaged"), 0);
}

TEST_F(Menus, TheBandCanGoHomeBeforeItsPictureHasLoaded) {
  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  Script("{ui goto_screen loading_screen} {band go_home}");
  Settle();
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Menus, TheSecondGuitaristPlaysNoLevelThatTheSongLacksOnTheirPart) {
  Start();
  Arrive(kTrackGuitar);
  VirtualPad& second = Arrive(kTrackGuitar).Pad();
  GoToSongList();
  TheSongMgr->Data("papersatellites")
      ->Append(EngineTest::Data("lacks (guitar expert) (bass easy)"));
  Press(Leader(), {kPadGreen});
  Press(second, {kPadUp, kPadUp, kPadGreen});
  const auto secondLevel = [] {
    return Script("{{user_mgr get_duvi_user 1} get_difficulty_sym}").Sym();
  };
  EXPECT_EQ(secondLevel(), "medium") << "The first that the bass has";
  Press(second, {kPadRed, kPadDown, kPadDown, kPadGreen});
  EXPECT_EQ(secondLevel(), "expert");

  Press(Leader(), {kPadDown, kPadGreen, kPadGreen});
  ASSERT_EQ(Screen(), "setup_screen");
  EXPECT_EQ(Text("slot3/part.lbl"), "Guitar");
  Press(second, {kPadGreen});
  EXPECT_EQ(Screen(), "game_screen");
  EXPECT_EQ(secondLevel(), "easy");
}

TEST_F(Menus, TheGuitaristInTheFirstPlaceChoosesThePartWhoeverPluggedInFirst) {
  Start(true);
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackVocals, kTrackGuitar}) Arrive(part);
  GoToSongList();
  ASSERT_EQ(Script("{{user_mgr get_user_from_slot 3} get_player_num}").Int(), 0)
      << "The last controller has taken the keyboard's number";
  Press(Leader(), {kPadGreen});
  Press(Leader(), {kPadDown});
  EXPECT_EQ(Text("slot0/part.lbl"), "Bass");
  EXPECT_EQ(Text("slot3/part.lbl"), "Guitar");
}

TEST_F(Menus, ACoverIsListedUnderWhoMadeItFamous) {
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  TheSongMgr->Data("papersatellites")->FindArray("master")->Node(1) = 0;
  Press(Leader(), {kPadYellow, kPadYellow});
  Look("song_select_cover");
  EXPECT_EQ(Text("artist.lbl"), "as made famous by Duvi House Band");
  const auto* list = TheUI->FocusPanel()->FindInScene<UIList>("songs.lst");
  String headings;
  for (int slot = 0; slot < list->GetListDisplay().NumDisplay(); ++slot) {
    const ListElement& row = *list->GetListDisplay().Element(slot);
    headings += dynamic_cast<const UILabel&>(*row.SlotObject("famousby_group")).Text();
  }
  EXPECT_EQ(headings, TheSongMgr->Data("papersatellites")->Find<String>("artist"));
}

TEST_F(Menus, OptionsAndModifiersChangeTheirSettings) {
  Start(true);
  Choose({"main_options", "main_controls"});
  Look("controls");
  Key("Escape");
  Look("main_options");
  const char* kTipsTellOfNoFail =
      "{> {size {filter $i {range 0 200} {== {tips next} tip_no_fail}}} 0}";
  EXPECT_TRUE(Script(kTipsTellOfNoFail).Bool());
  Choose({"main_modifiers", "mod_nofail"});
  EXPECT_TRUE(Script("{modifier_mgr is_modifier_active mod_nofail}").Bool());
  EXPECT_FALSE(Script(kTipsTellOfNoFail).Bool());
  Choose({"mod_autokick"});
  Look("modifiers");

  const int volume = Script("{profile_mgr get_foreground_volume}").Int();
  Key("Backspace");
  Choose({"main_settings"});
  for (const char* key : {"Left", "Left"}) Key(key);
  EXPECT_EQ(Script("{profile_mgr get_foreground_volume}").Int(), volume - 2);
  Look("options");
  for (const char* key : {"Up", "Right"}) Key(key);
  EXPECT_EQ(Text("mono.val"), "On");
  EXPECT_TRUE(Script("{profile_mgr get_mono}").Bool());
  Look("options_mono");
  for (const char* key : {"Up", "Right", "Right"}) Key(key);
  EXPECT_EQ(Text("excess_video_lag.val"), "70 ms");

  for (const char* key : {"Escape", "Escape"}) Key(key);
  Choose({"main_quit"});
  EXPECT_TRUE(Game().ShouldExit());
}

TEST_F(Menus, WithoutTheLostPadTheOthersCanLeaveTheSongAndStartAnother) {
  Start();
  Arrive(kTrackGuitar);
  Arrive(kTrackDrum);
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  mPlayers.pop_back();
  Settle();
  Look("pad_lost");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "pad_lost");
  Look("pad_lost");
  Press(Leader(), {kPadRed});
  ASSERT_EQ(Screen(), "main_screen");

  Press(Leader(), {kPadRed});
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  PlayUntil("results_screen");
}

}  // namespace
