// Practice, and the panels of the song clock and of movies.

#include <cmath>
#include <numbers>
#include <set>

#include "e2e/menus/MenuTest.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/system/SystemConfig.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/menus/panels/MoviePanel.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/track/gems/GemTrack.h"
#include "game/track/panel/TrackPanel.h"
#include "platform/audio/Mixer.h"

namespace {

// Paper Satellites is at 124 beats a minute. Its first pre-chorus is bars 14 to 18, in which the
// bass holds a C2 for three beats.
constexpr float kBarMs = 4 * 60'000 / 124.0f;
constexpr float kSectionStartMs = 14 * kBarMs;
constexpr float kSectionEndMs = 18 * kBarMs;
constexpr float kC2Hz = 65.41f;

float SongMs() { return TheGame->GetSongMs(); }

/// The frequency below 100 Hz, to a quarter of a hertz, at which the samples are strongest.
float LowestPitch(const std::vector<float>& samples) {
  const auto strength = [&](double hz) {
    double sine = 0;
    double cosine = 0;
    for (size_t i = 0; i < samples.size(); i += 16) {
      const double angle = 2 * std::numbers::pi * hz * i / platform::kOutputRate;
      sine += samples[i] * std::sin(angle);
      cosine += samples[i] * std::cos(angle);
    }
    return std::hypot(sine, cosine);
  };
  float best = 25;
  for (float hz = best; hz < 100; hz += 0.25f) {
    if (strength(hz) > strength(best)) best = hz;
  }
  return best;
}

class Practice : public MenuTest {
 protected:
  /// As far as the choice of sections.
  void Open(TrackType part, std::string_view song = "papersatellites") {
    Start();
    Script(MakeString("{song_select_panel set last_song %s}", song));
    Arrive(part);
    Choose({"main_training", "main_practice"});
    Press(Leader(), {kPadGreen, kPadGreen});
    if (part == kTrackBass) Press(Leader(), {kPadDown});
    if (part == kTrackBass || part == kTrackGuitar) Press(Leader(), {kPadGreen});
    Press(Leader(), {kPadGreen});
    ASSERT_EQ(Screen(), "practice_setup_screen");
  }
  void BeginPrechorus(int stepsSlower) {
    Choose({"practice_chosen"});
    Press(Leader(), {kPadDown, kPadDown, kPadDown, kPadGreen, kPadGreen});
    EXPECT_EQ(Text("practice_chosen.val"), "Pre-chorus 1");
    Press(Leader(), {kPadDown, kPadDown});
    for (int i = 0; i < stepsSlower; ++i) Press(Leader(), {kPadLeft});
    Look("practice_setup");
    Choose({"practice_begin"});
    ASSERT_EQ(Screen(), "practice_screen");
  }

  /// The bot plays until `done`. Returns the seconds that it took.
  float Play(const std::function<bool()>& done) {
    const float start = TheTaskMgr->UISeconds();
    const auto playFrame = [&] {
      mPlayers.front().Play(*TheGame->GetActivePlayer(0));
      return done();
    };
    EXPECT_TRUE(RunUntil(playFrame, 60));
    return TheTaskMgr->UISeconds() - start;
  }
  float PlayTo(float ms) {
    return Play([ms] { return SongMs() >= ms; });
  }
  /// Returns the result that is then shown.
  String FinishRound() {
    PlayTo(kSectionEndMs);
    Play([] { return SongMs() < kSectionStartMs; });
    return Text("last.val");
  }
};

TEST_F(Practice, TheBandWaitsOnStageUntilThePlayerBegins) {
  Open(kTrackGuitar);
  EXPECT_EQ(Script("{{$world current_shot} name}").Str(), "rehearsal_guitar.shot");
  EXPECT_TRUE(Script("{stage_band get on_stage}").Bool());
  BeginPrechorus(0);
  EXPECT_FALSE(Script("{stage_band get on_stage}").Bool());
}

TEST_F(Practice, ARunOfSectionsIsMarkedInAListAndEachStepCanBeUndone) {
  Start(true);
  Choose({"main_training", "main_practice"});
  Keys({"Return", "Return", "Return", "Return"});
  const auto isMarked = [] {
    return Script("{with practice_sections_panel {full_selection.mesh showing}}").Bool();
  };
  Choose({"practice_chosen"});
  Look("practice_sections");
  Keys({"Down", "Down", "Return", "Down", "Down", "Down"});
  Look("practice_sections_marked");
  EXPECT_TRUE(isMarked());
  Key("Escape");
  EXPECT_FALSE(isMarked());
  Keys({"Return", "Up"});
  EXPECT_FALSE(isMarked());
  Key("Escape");
  ASSERT_EQ(Screen(), "practice_setup_screen");
  EXPECT_EQ(Text("practice_chosen.val"), "Whole song");

  Choose({"practice_chosen"});
  Keys({"Down", "Down", "Return"});
  for (int row = 0; row < 8; ++row) Key("Down");
  Look("practice_sections_scrolled");
  Key("Return");
  EXPECT_EQ(Text("practice_chosen.val"), "Verse 1 - Ending");
  Look("practice_setup_run");

  Choose({"practice_chosen"});
  Keys({"Up", "Up", "Return"});
  EXPECT_EQ(Text("practice_chosen.val"), "Whole song");
}

class PracticeSpeed : public Practice, public testing::WithParamInterface<int> {};

TEST_P(PracticeSpeed, StretchesTheTimeKeepsThePitchAndJudgesTheSame) {
  const float speed = GetParam() / 100.0f;
  const bool withBand = speed == 1;
  Open(kTrackBass);
  BeginPrechorus((100 - GetParam()) / 10);

  for (const bool perfect : {true, false}) {
    int played = 0;
    mPlayers.front().Skip([&](int) { return !perfect && played++ % 2 == 1; });
    PlayTo(kSectionStartMs);

    std::vector<float> heard;
    TheWiiSynth->GetMixer().SetPump({.listener = [&](const platform::StereoBlock& block) {
      heard.insert(heard.end(), block.left.begin(), block.left.end());
    }});
    float seconds = PlayTo(kSectionStartMs + 0.7f * kBarMs);
    TheWiiSynth->GetMixer().SetPump({});
    if (!withBand) {
      EXPECT_NEAR(LowestPitch(heard), kC2Hz, 1);
    }

    bool clicked = false;
    seconds += Play([&] {
      clicked |= TheSynth->Find<Sfx>("click_snare.cue")->IsPlaying();
      return SongMs() >= kSectionEndMs;
    });
    EXPECT_NE(clicked, withBand);
    EXPECT_NEAR(seconds, 4 * kBarMs / 1000 / speed, 0.05f);
    EXPECT_EQ(FinishRound(), perfect ? "100%" : "50%");
  }
  PlayTo(kSectionStartMs - 1200);
  Look(MakeString("practice_%d", GetParam()));
}

INSTANTIATE_TEST_SUITE_P(Practice, PracticeSpeed, testing::Values(100, 50),
                         testing::PrintToStringParamName());

TEST_F(Practice, TheSpeedAndTheSectionsCanBeChangedOnTheWay) {
  Open(kTrackDrum);
  BeginPrechorus(0);
  PlayTo(kSectionStartMs + kBarMs);
  Press(Leader(), {kPadLeft, kPadLeft});
  EXPECT_LT(SongMs(), kSectionStartMs);
  EXPECT_FLOAT_EQ(TheGame->GetMusicSpeed(), 0.8f);
  EXPECT_EQ(FinishRound(), "100%");

  Press(Leader(), {kPadStart});
  Choose({"practice_sections"});
  Press(Leader(), {kPadGreen, kPadDown, kPadGreen});
  Choose({"practice_begin"});
  PlayTo(kSectionEndMs + 3 * kBarMs);
  Press(Leader(), {kPadStart});
  Choose({"pause_quit"});
  for (const char* screen : {"training_join_screen", "main_screen"}) {
    Press(Leader(), {kPadRed});
    EXPECT_EQ(Screen(), screen);
  }
}

TEST_F(Practice, SolosFreeEndingsAndTambourinesRepeatToo) {
  const struct {
    TrackType part;
    const char* song;
    const char* section;
    const char* result;
  } kCases[] = {{kTrackGuitar, "ironweather", "guitar_solo", "100%"},
                {kTrackDrum, "ironweather", "finale", "-"},
                {kTrackVocals, "slowneon", "tambourine_break", "100%"}};
  for (const auto& [part, song, section, result] : kCases) {
    SCOPED_TRACE(section);
    Open(part, song);
    Script(MakeString("{set $section {lesson_section %s}}", section));
    Script("{practice_setup_panel choose_sections $section $section}");
    Choose({"practice_begin"});
    const float start = Script("{practice_panel get start_ms}").Float();
    for (int round = 0; round < 2; ++round) {
      PlayTo(start + 2000);
      Play([start] { return SongMs() < start; });
      EXPECT_EQ(Text("last.val"), result);
    }
    mPlayers.clear();
    Quit();
  }
}

TEST_F(Practice, NobodyFailsAndTheWholeSongRepeats) {
  Open(kTrackDrum);
  Choose({"practice_begin"});
  ASSERT_TRUE(RunUntil([] { return SongMs() > 50 * kBarMs; }, 120));
  EXPECT_TRUE(RunUntil([] { return SongMs() < kBarMs; }));
  EXPECT_EQ(Screen(), "practice_screen");
  // The highway too starts afresh.
  GemTrackDir& highway = *dynamic_cast<GemTrack&>(*GetTrackPanel()->GetTrack()).GetTrackDir();
  auto* kicks = highway.Find<TrackWidget>("kick.wid");
  EXPECT_TRUE(RunUntil([&] { return !kicks->Instances().empty(); }, 10));
}

TEST_F(Practice, ARoundThatIsRestartedAsItBeginsHasAllItsLines) {
  Open(kTrackGuitar);
  BeginPrechorus(0);
  auto* lines = GetTrackPanelDir()->Find<TrackWidget>("guitar/bar_beat.wid");
  const auto begin = [this] {
    ASSERT_TRUE(RunUntil([] { return Script("{training is_under_way}").Bool(); }));
  };
  begin();
  RunSeconds(0.5f);
  const size_t expected = lines->Instances().size();
  for (int attempt = 0; attempt < 3; ++attempt) {
    Script("{practice_panel restart}");
    begin();
  }
  RunSeconds(0.5f);
  EXPECT_EQ(lines->Instances().size(), expected);
}

TEST_F(Practice, ASingerIsRatedAtFullSpeed) {
  Open(kTrackVocals);
  BeginPrechorus(3);
  EXPECT_EQ(TheGame->GetMusicSpeed(), 1);
  EXPECT_EQ(FinishRound(), "100%");
  PlayTo(kSectionStartMs);
  Look("practice_vocals");
}

TEST_F(Practice, AGameTimePanelRunsTheClockOnOverAPausedGame) {
  Open(kTrackDrum);
  BeginPrechorus(0);
  PlayTo(kSectionStartMs);
  Script("{new GameTimePanel clock} {new UIScreen clock_screen (panels clock)}");
  Script("{game set_paused TRUE} {practice_panel set_paused TRUE} {ui push_screen clock_screen}");
  Settle();
  const float seconds = TheTaskMgr->Seconds(TaskMgr::kVideoTime);
  const float beat = TheTaskMgr->Beat();
  RunSeconds(2);
  EXPECT_NEAR(TheTaskMgr->Seconds(TaskMgr::kVideoTime), seconds + 2, 0.05f);
  EXPECT_NEAR(TheTaskMgr->Beat(), beat + 2000 / (kBarMs / 4), 0.2f);
  EXPECT_EQ(TheLoadMgr->SetLoaderPeriod(1), 1);

  Script("{ui pop_screen}");
  Settle();
  EXPECT_TRUE(TheGamePanel->DrivesClock());
  EXPECT_EQ(TheLoadMgr->SetLoaderPeriod(10), 10);
}

using Movies = MenuTest;

TEST_F(Movies, ATitleLeftAlonePlaysTheOpeningFilmUntilItEndsOrAPress) {
  constexpr float kPatienceSeconds = 41;
  constexpr float kFilmSeconds = 42;
  const auto film = [] { return Screen() == "movie_screen"; };
  const auto title = [] { return Screen() == "title_screen"; };
  Start(true);
  RunSeconds(kPatienceSeconds / 2);
  Key("Down");
  RunSeconds(kPatienceSeconds / 2);
  EXPECT_TRUE(title()) << "somebody is there";

  ASSERT_TRUE(RunUntil(film, kPatienceSeconds));
  RunSeconds(5);
  Look("film");
  ASSERT_TRUE(RunUntil(title, kFilmSeconds));
  ASSERT_TRUE(RunUntil(film, kPatienceSeconds));
  Settle();
  Key("Up");
  EXPECT_TRUE(title());
  Key("Return");
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Movies, TheTitleTriesAFilmThatCannotBePlayedOnlyOnce) {
  Start();
  DataArray* films = SystemConfig("videos", "opening")->FindArray("files");
  for (int i = 1; i < films->Size(); ++i) films->Node(i) = DataNode("none.ogv");
  RunSeconds(100);
  EXPECT_EQ(Screen(), "title_screen");
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("not found")));
}

TEST_F(Movies, EachOfASetIsShownBeforeAnyComesAgain) {
  Start();
  const auto choices = [](std::string_view files, int count) {
    SystemConfig("videos")->Insert(1, Script(MakeString("(set (files %s))", files)));
    Script("{new MoviePanel cinema (videos set) (preload TRUE) (audio FALSE) (loop FALSE)}");
    auto* panel = ObjectDir::sMainDir->Find<MoviePanel>("cinema");
    std::vector<String> chosen;
    while (std::ssize(chosen) < count) {
      panel->CheckLoad();
      chosen.push_back(panel->CurrentMovie());
      panel->CheckUnload();
    }
    delete panel;
    return chosen;
  };
  const std::vector<String> four = choices("a b c d", 5);
  EXPECT_THAT(std::set(four.begin(), four.end() - 1), testing::SizeIs(4));
  EXPECT_THAT(four[4], testing::AnyOf(four[0], four[1]));
  EXPECT_THAT(choices("a a", 3), testing::Each("a"));
  EXPECT_THAT(choices("", 2), testing::Each(""));
}

}  // namespace
