// The three lessons and the drum trainer.

#include "e2e/menus/MenuTest.h"
#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sfx.h"
#include "game/band/profile/Profile.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemTrack.h"

namespace {

using testing::HasSubstr;

constexpr JoypadButton kFrets[] = {kPadGreen, kPadRed, kPadYellow, kPadBlue, kPadOrange};

class Coached : public MenuTest {
 protected:
  void Open(TrackType part, std::string_view row) {
    Start();
    Arrive(part);
    RunSeconds(1);  // A microphone takes a moment to be found.
    Reopen(row);
  }
  void Reopen(std::string_view row) {
    if (Screen() == "title_screen") Choose({"main_training"});
    Choose({row});
    Press(Leader(), {kPadGreen});
    ASSERT_TRUE(TheGame);
  }

  static DataNode Coach(std::string_view message) {
    return Script(MakeString("{{training coach} %s}", message));
  }
  static bool Shows(std::string_view name) {
    return Script(MakeString("{with {training coach} {%s showing}}", name)).Bool();
  }
  static Symbol State() { return Coach("get state").Sym(); }

  /// The bot plays until `done`.
  [[nodiscard]] bool Play(const std::function<bool()>& done, float maxSeconds = 30) {
    const auto playFrame = [&] {
      mPlayers.front().Play(*TheGame->GetActivePlayer(0));
      return done();
    };
    return RunUntil(playFrame, maxSeconds);
  }
  void PlayFor(float seconds) {
    EXPECT_FALSE(Play([] { return false; }, seconds));
  }
  /// Looks without the bot missing a beat.
  void Glance(std::string_view name) {
    Game().SetDrawing(true);
    PlayFor(0.5f);
    Game().SetDrawing(false);
    Screenshot(MakeString("menus/%s", name));
  }
};

class Lessons : public Coached {
 protected:
  static Symbol Step() { return Coach("token").Sym(); }

  void Confirm() {
    for (const JoypadButton fret : kFrets) Leader().Release(fret);
    RunSeconds(0.5f);
    Press(Leader(), {kPadGreen});
  }
  void SkipTo(Symbol step) {
    for (int i = 0; i < 10 && Step() != step; ++i) {
      Press(Leader(), {kPadStart});
      Choose({"lesson_skip"});
    }
    ASSERT_EQ(Step(), step);
  }
  void ExpectNext(Symbol step) {
    ASSERT_TRUE(Play([&] { return Step() == step; }))
        << "Still " << Step().Str() << " " << State().Str();
  }
  /// Starts the exercise, and plays its first seconds.
  void Try(float seconds = 4) {
    const Symbol step = Step();
    Confirm();
    ASSERT_TRUE(Play([] { return State() == "playing"; }));
    PlayFor(seconds);
    Glance(step.View());
  }
  void Finish() {
    Confirm();
    EXPECT_EQ(Screen(), "main_screen");
    EXPECT_EQ(TheSynth->SfxFader()->GetVal(), 0);
    EXPECT_EQ(Script("{{user_mgr get_duvi_user 0} get_difficulty_sym}").Sym(), "medium");
  }

  void Strum(std::initializer_list<JoypadButton> held) {
    for (const JoypadButton fret : kFrets) Leader().Press(fret, std::ranges::count(held, fret));
    Tap(Leader(), kPadDown);
  }
  void Run(float gapSeconds) {
    Strum({kPadRed});
    for (const JoypadButton fret : {kPadYellow, kPadBlue}) {
      RunSeconds(gapSeconds);
      Leader().Press(fret);
    }
    RunFrames(2);
  }
};

TEST_F(Lessons, TheGuitarLessonIsPlayedToItsEnd) {
  Open(kTrackGuitar, "main_guitar_lesson");
  EXPECT_EQ(Text("prompt.lbl"), "Press green");
  EXPECT_TRUE(Shows("pad") && !Shows("keys"));
  Confirm();
  for (const JoypadButton fret : kFrets) {
    if (fret == kPadBlue) Look("guitar_tuning");
    for (int i = 0; i < 3; ++i) Strum({fret});
  }
  ExpectNext("guitar_notes");
  for (const char* next : {"guitar_long", "guitar_chords", "guitar_hopo"}) {
    Try();
    ExpectNext(next);
  }
  for (int i = 0; i < 3; ++i) Run(0.3f);
  ExpectNext("guitar_energy");
  Try(1);
  Tap(Leader(), kPadSelect);
  ExpectNext("guitar_farewell");
  Look("guitar_farewell");
  Finish();
  EXPECT_TRUE(Owner().IsLessonComplete("guitar"));
  Look("main_training_done");
}

TEST_F(Lessons, TheDrumLessonIsPlayedToItsEnd) {
  Open(kTrackDrum, "main_drum_lesson");
  Confirm();
  EXPECT_FALSE(Script("{with tutorials_drums_main_panel {check4.mesh showing}}").Bool());
  for (const JoypadButton drum : kFrets) {
    if (drum == kPadBlue) Look("drum_pads");
    EXPECT_EQ(State(), "drilling");
    Tap(Leader(), drum);
  }
  ExpectNext("drum_notes");
  for (const char* next : {"drum_kick", "drum_energy", "drum_farewell"}) {
    Try(7.5f);
    ExpectNext(next);
  }
  Finish();
}

TEST_F(Lessons, ADrummerWithoutAPedalCanDoWithoutTheKick) {
  Open(kTrackDrum, "main_drum_lesson");
  Script("{modifier_mgr activate_modifier mod_autokick}");
  SkipTo("drum_pads");
  for (const JoypadButton drum : {kPadGreen, kPadRed, kPadYellow, kPadBlue}) Tap(Leader(), drum);
  ExpectNext("drum_notes");
}

TEST_F(Lessons, TheSingingLessonIsSungToItsEnd) {
  Open(kTrackVocals, "main_vocals_lesson");
  EXPECT_EQ(TheSynth->SfxFader()->GetVal(), 0) << "The pause menu is to be heard on any page";
  Confirm();
  for (const char* next : {"vocals_tune", "vocals_tambourine", "vocals_farewell"}) {
    Try();
    ExpectNext(next);
  }
  Finish();
}

TEST_F(Lessons, TheKeyboardIsToldToBecomeTheInstrumentAndNeedsNoMicrophone) {
  Start(true);
  Choose({"main_training"});
  Look("main_training");
  Choose({"main_vocals_lesson"});
  Key("Return");
  EXPECT_THAT(Text("status.lbl"), HasSubstr("F3"));
  Look("training_join");
  for (const char* key : {"F3", "Return"}) Key(key);
  EXPECT_EQ(Text("prompt.lbl"), "Press Enter");
  Look("vocals_welcome");
  for (const char* key : {"Return", "Up", "Up", "Return"}) Key(key);
  EXPECT_TRUE(RunUntil([] { return Step() == "vocals_tune"; }));
}

TEST_F(Lessons, AnExerciseThatIsMissedComesAgain) {
  Open(kTrackGuitar, "main_guitar_lesson");
  SkipTo("guitar_notes");
  mPlayers.front().SetIdle(true);
  Try();
  ASSERT_TRUE(Play([] { return State() == "reading"; }));
  EXPECT_EQ(Step(), "guitar_notes");
  mPlayers.front().SetIdle(false);
  Try();
  ExpectNext("guitar_long");
  for (const JoypadButton fret : kFrets) Leader().Release(fret);
  SkipTo("guitar_farewell");
  Finish();
  EXPECT_FALSE(Owner().IsLessonComplete("guitar"));
}

TEST_F(Lessons, AnExerciseWaitsForAPadThatIsPulled) {
  Open(kTrackDrum, "main_drum_lesson");
  SkipTo("drum_notes");
  Try();
  mPlayers.clear();
  Settle();
  EXPECT_EQ(Screen(), "training_pause_screen");
  RunSeconds(20);
  Arrive(kTrackDrum);
  Look("lesson_pad_lost");
  Press(Leader(), {kPadGreen, kPadGreen});
  ExpectNext("drum_kick");
}

TEST_F(Lessons, TheDrillsCountOnlyWhatTheyAskFor) {
  Open(kTrackGuitar, "main_guitar_lesson");
  SkipTo("guitar_tuning");
  for (int i = 0; i < 3; ++i) Strum({kPadGreen, kPadRed});
  for (const char* tone : {"s10104", "s10105", "s10106", "s10106"}) {
    Strum({kPadRed});
    EXPECT_TRUE(TheSynth->Find<Sfx>(tone)->IsPlaying()) << tone;
    EXPECT_EQ(Shows("check_red.mesh"), tone == String("s10106"));
  }
  EXPECT_FALSE(Shows("check_green.mesh"));
  Leader().Release(kPadRed);

  SkipTo("guitar_hopo");
  Run(0.45f);
  EXPECT_EQ(Coach("get runs").Int(), 0);
  Run(0.3f);
  EXPECT_EQ(Coach("get runs").Int(), 1);
  EXPECT_TRUE(Shows("check_blue.mesh"));
  RunFrames(26);
  EXPECT_FALSE(Shows("check_blue.mesh"));
}

TEST_F(Lessons, ItsSoundsAreAsLoudAsTheOptionsSay) {
  Open(kTrackGuitar, "main_guitar_lesson");
  Script("{profile_mgr set_fx_volume 0}");
  for (const char* tone : {"s10101", "s20601", "tutorial_amb.cue"}) {
    EXPECT_EQ(TheSynth->Find<Sfx>(tone)->Faders().GetVal(), kSilentDb) << tone;
  }
}

TEST_F(Lessons, APauseStopsTheClockAndTheDrumsButNotAFlash) {
  Open(kTrackDrum, "main_drum_lesson");
  Script("{new Object ear (hits 0) (drum_hit {++ [hits]})} {new Object gone}");
  for (const char* name : {"ear", "gone", "ear"})
    Coach(MakeString("add_drum_hit_callback %s", name));
  Script("{delete gone}");
  Tap(Leader(), kPadBlue);
  EXPECT_EQ(Script("{ear get hits}").Int(), 2);

  Press(Leader(), {kPadStart});
  const float pausedAt = Script("{taskmgr tutorial_seconds}").Float();
  Tap(Leader(), kPadBlue);
  RunSeconds(5);
  Script(
      "{with {training coach} {$this make_flash flash1.mesh 9} {$this make_flash flash1.mesh 1}}");
  for (const bool showing : {true, false}) {
    Script("{ui pop_screen}");
    EXPECT_TRUE(RunUntil([&] { return Shows("flash1.mesh") == showing; }, 1));
  }
  Settle();
  EXPECT_EQ(Script("{ear get hits}").Int(), 2);
  EXPECT_NEAR(Script("{taskmgr tutorial_seconds}").Float(), pausedAt, 0.5f);
}

TEST_F(Lessons, AFreeEndingIsShownOnlyForThoseWithGems) {
  for (const auto& [part, row] :
       {std::pair{kTrackDrum, "main_drum_lesson"}, {kTrackVocals, "main_vocals_lesson"}}) {
    Open(part, row);
    RunSeconds(4);
    const auto swings = [] { return Script("{{training player} fill_hit_count}").Int(); };
    Coach("start_autoplay_bre 0.5 TRUE");
    RunSeconds(2);
    Coach("stop_autoplay_bre");
    const int shown = swings();
    RunSeconds(1);
    EXPECT_EQ(swings(), shown);
    EXPECT_EQ(shown >= 5 * 3, part == kTrackDrum) << shown;
    mPlayers.clear();
    Quit();
  }
}

struct Lesson {
  TrackType part;
  const char* row;
};

class EachLesson : public Lessons, public testing::WithParamInterface<Lesson> {};

TEST_P(EachLesson, CanBeLeftAtEveryStep) {
  Open(GetParam().part, GetParam().row);
  const DataArrayPtr steps = Coach("get steps").Array();
  for (int i = 0; i < steps->Size(); ++i) {
    SkipTo(steps->Array(i)->Sym(0));
    if (Coach("is_a_step_that passed").Bool()) {
      Confirm();
      PlayFor(6);
      for (const JoypadButton fret : kFrets) Leader().Release(fret);
    }
    Press(Leader(), {kPadStart});
    if (i == 1) Look("lesson_pause");
    Choose({"help_main_menu"});
    ASSERT_EQ(Screen(), "main_screen");
    Reopen(GetParam().row);
  }
}

INSTANTIATE_TEST_SUITE_P(Lessons, EachLesson,
                         testing::Values(Lesson{kTrackGuitar, "main_guitar_lesson"},
                                         Lesson{kTrackDrum, "main_drum_lesson"},
                                         Lesson{kTrackVocals, "main_vocals_lesson"}),
                         [](const auto& info) { return String(info.param.row); });

class DrumTrainer : public Coached {
 protected:
  void SetUp() override { Open(kTrackDrum, "main_drum_trainer"); }

  static int CleanRounds() { return Coach("get clean_rounds").Int(); }
  void Begin() {
    Press(Leader(), {kPadGreen});
    ASSERT_TRUE(RunUntil([] { return State() == "playing"; }));
  }
};

TEST_F(DrumTrainer, EveryPatternCanBeMastered) {
  RunSeconds(3);
  Look("trainer_list");
  for (int i = 0; i < 5; ++i) Press(Leader(), {kPadRight});
  const int patterns = Coach("get_num_beats").Int();
  ASSERT_EQ(patterns, 8);
  for (int beat = 0; beat < patterns; ++beat) {
    Begin();
    ASSERT_TRUE(Play([] { return CleanRounds() == 2; })) << beat;
    PlayFor(1);
    if (beat == 2 || beat == 6) Glance(MakeString("trainer_%d", beat));
    ASSERT_TRUE(Play([] { return CleanRounds() == 4; }, 9)) << beat;
    EXPECT_TRUE(Shows(MakeString("star%d.mesh", beat)));
    EXPECT_FLOAT_EQ(TheTempoMap->GetTempo(Coach("get_tick").Int()), 500);
    Press(Leader(), {kPadStart, kPadDown});
  }
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
  EXPECT_TRUE(Owner().IsBeatComplete("beat_rock", 0));
}

TEST_F(DrumTrainer, APatternGoesOnWithoutItsDrummerAndPastTheSongsEnd) {
  Script("{drum_trainer_panel set tempo 200}");
  for (const int beat : {0, 5}) {
    Script(MakeString("{with drum_trainer_panel {beats.lst set_selected %d}}", beat));
    Begin();
    RunSeconds(10);
    EXPECT_EQ(CleanRounds(), 0);
    EXPECT_TRUE(Play([] { return CleanRounds() == 2; })) << beat;
    if (beat == 0) {
      ASSERT_TRUE(Play([] { return Coach("get_tick").Int() < kTicksPerBeat; }, 150 * 1.2f));
      const int before = CleanRounds();
      EXPECT_GT(before, 100);
      EXPECT_TRUE(Play([&] { return CleanRounds() == before + 2; }, 7));
    }
    Press(Leader(), {kPadStart});
  }
}

TEST_F(DrumTrainer, APatternThatBeginsLateIsNotBrokenOff) {
  Coach("set_bpm 200");
  RunSeconds(190);
  Begin();
  const int start = Coach("get_tick").Int();
  ASSERT_TRUE(Play([] { return CleanRounds() == 2; }));
  EXPECT_GT(Coach("get_tick").Int(), start);
}

TEST_F(DrumTrainer, TheCrashThatClosesAFillIsGoneOnceItIsHit) {
  Script("{with drum_trainer_panel {beats.lst set_selected 5}}");
  Begin();
  GemTrackDir& track = *Coach("get_track").Obj<GemTrack>()->GetTrackDir();
  auto& crashes = track.Parts().Find<TrackWidget>("crash_green.wid")->Instances();
  const auto isPast = [&](const Transform& crash) {
    return crash.v.y < track.SecondsToY(TheTaskMgr->VideoSeconds() - 0.2f);
  };
  int past = 0;
  EXPECT_TRUE(Play([&] {
    past += std::ranges::count_if(crashes, isPast);
    return CleanRounds() == 3;
  }));
  EXPECT_EQ(past, 0);
}

TEST_F(DrumTrainer, TheLibraryIsCountedAndWhatLiesOutsideItDoesNothing) {
  const std::pair<const char*, DataNode> kAnswers[] = {
      {"get_beat_name 2", Symbol("beat_rock")},
      {"get_num_notes 2", 8 + 2 + 2},
      {"get_num_fill_notes 6", 8 + 1},
      {"get_beat_name 8", Symbol()},
      {"get_num_notes -1", 0},
      {"slot_to_sample 2", 2},
  };
  for (const auto& [question, answer] : kAnswers) EXPECT_EQ(Coach(question), answer) << question;

  for (const char* nonsense : {"set_has_beats TRUE", "start_beat 0 0", "start_beat 90 8",
                               "set_bpm 0", "encounter_gem 3", "populate_tab_data 0 TRUE"}) {
    Coach(nonsense);
    RunSeconds(1);
  }
  EXPECT_FLOAT_EQ(TheTempoMap->GetTempo(Coach("get_tick").Int()), 750);

  Coach("start_beat 120 6");
  const int start = TheSongDB->GetGem(0, 0).tick;
  EXPECT_EQ(start % (4 * kTicksPerBeat), 0);
  EXPECT_EQ(Coach("slot_to_sample 2").Int(), 5);
  EXPECT_FALSE(Coach(MakeString("is_in_fill %d", start + 3 * kTicksPerBeat)).Bool());
  EXPECT_TRUE(Coach(MakeString("is_in_fill %d", start + 4 * kTicksPerBeat)).Bool());
}

}  // namespace
