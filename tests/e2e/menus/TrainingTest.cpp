#include <cmath>
#include <random>

#include "e2e/menus/MenuTest.h"
#include "engine/os/input/LumiqMode.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/stream/MetaMusic.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/training/CalibrationPanel.h"
#include "game/menus/training/StreamPlayer.h"
#include "game/menus/training/VoiceMgr.h"
#include "game/play/player/Player.h"
#include "game/play/song/SongDB.h"
#include "platform/audio/Mixer.h"
#include "platform/input/VirtualDevice.h"

namespace {

using testing::HasSubstr;

constexpr float kCycleMs = 755;
constexpr float kHalfFrameMs = 1000.0f / 120;
constexpr float kLateMs = 80;
constexpr float kJitterMs = 30;
/// What is taken off a guitarist's hits besides: the ear's 6 ms, or an ordinary screen's 29 ms,
/// and the -26 ms of this kind of guitar. The track's 48 ms are added to a video test.
constexpr float kAudioAllowanceMs = 6 - 26;
constexpr float kVideoAllowanceMs = 29 - 26 - 48;

class Training : public MenuTest {
 protected:
  void OpenCalibration(TrackType part = kTrackGuitar) {
    Start();
    Arrive(part).SetIdle(true);
    Choose({"main_training", "main_calibrate"});
    ASSERT_EQ(Screen(), "calibration_screen");
  }

  static CalibrationPanel& Panel() { return dynamic_cast<CalibrationPanel&>(*TheUI->FocusPanel()); }
  static bool Testing() { return Script("{calibration_panel is_processing_input}").Bool(); }

  /// When a late player's hand comes down, less the half frame that waiting for it adds.
  float Late(float ms, float jitterMs = kJitterMs) {
    const float swing = static_cast<int>(mRandom() % 201) / 100.0f - 1;
    return ms + kLateMs + swing * jitterMs - kHalfFrameMs;
  }

  /// Plays from the next beat on, until the test is over or the beats run out.
  void PlayAlong(int beats = 100, JoypadButton button = kPadDown, float jitterMs = kJitterMs) {
    const int first = std::ceil(Panel().GetAudioTimeMs() / kCycleMs);
    for (int beat = first; beat < first + beats; ++beat) {
      const float dueMs = Late(beat * kCycleMs, jitterMs);
      ASSERT_TRUE(RunUntil([&] { return !Testing() || Panel().GetAudioTimeMs() >= dueMs; }));
      if (!Testing()) return;
      Leader().Tap(button);
    }
  }

  /// From the title and back to it: the share of a song's first gems that the late player hits.
  float ShareOfGemsHit() {
    constexpr int kGems = 60;
    constexpr JoypadButton kFrets[] = {kPadGreen, kPadRed, kPadYellow, kPadBlue, kPadOrange};
    GoToSongList();
    Press(Leader(), {kPadGreen});
    AcceptSetup();
    const Player* player = TheDuviUserMgr->GetDuviUser(0)->GetPlayer();
    const GameGemList* gems = TheSongDB->GetGemList(player->GetTrackNum());
    for (int i = 0; i < kGems; ++i) {
      const GameGem& gem = gems->GetGem(i);
      const float dueMs = Late(gem.ms);
      EXPECT_TRUE(RunUntil([&] { return Script("{beatmatch get_song_ms}").Float() >= dueMs; }, 60));
      for (int lane = 0; lane < std::ssize(kFrets); ++lane) {
        Leader().Press(kFrets[lane], (gem.slots & SlotBit(lane)) != 0);
      }
      Tap(Leader(), kPadDown);
    }
    const int hits = player->GetTotalHits();
    for (const JoypadButton fret : kFrets) Leader().Release(fret);
    Press(Leader(), {kPadStart, kPadUp, kPadGreen});
    BackToTitle();
    return static_cast<float>(hits) / kGems;
  }

  void BackToTitle() {
    for (int i = 0; i < 5 && Screen() != "title_screen"; ++i) Press(Leader(), {kPadRed});
    ASSERT_EQ(Screen(), "title_screen");
  }

  std::mt19937 mRandom{1};
};

TEST_F(Training, ALatePlayerIsMeasuredAndThenHitsWhatTheyMissed) {
  Start();
  Arrive(kTrackGuitar).SetIdle(true);
  Script("{modifier_mgr toggle_modifier_active mod_nofail}");
  TheProfileMgr->SetExcessVideoLag(0);
  TheProfileMgr->SetExcessAudioLag(0);
  const float before = ShareOfGemsHit();

  Choose({"main_training", "main_calibrate"});
  Look("calibration");
  Press(Leader(), {kPadGreen});
  PlayAlong();
  const float audioLag = TheProfileMgr->GetExcessAudioLag();
  EXPECT_NEAR(audioLag + kAudioAllowanceMs, kLateMs, kHalfFrameMs);
  EXPECT_EQ(TheProfileMgr->GetExcessVideoLag(), 0);
  Look("calibration_done");

  Press(Leader(), {kPadDown, kPadGreen});
  PlayAlong(3);
  Look("calibration_count_in");
  PlayAlong(14);
  Look("calibration_video");
  PlayAlong();
  EXPECT_NEAR(TheProfileMgr->GetExcessVideoLag() + kVideoAllowanceMs, kLateMs, kHalfFrameMs);
  EXPECT_EQ(TheProfileMgr->GetExcessAudioLag(), audioLag);

  BackToTitle();
  EXPECT_LT(before, 0.9f);
  EXPECT_EQ(ShareOfGemsHit(), 1);
}

TEST_F(Training, ACancelledEmptyOrUnevenTestChangesNothing) {
  OpenCalibration();
  const float usualLag = TheProfileMgr->GetExcessAudioLag();
  TheProfileMgr->SetExcessAudioLag(15);
  const auto expectNoChange = [](const char* status) {
    EXPECT_FALSE(Testing());
    EXPECT_EQ(Screen(), "calibration_screen");
    EXPECT_THAT(Text("status.lbl"), HasSubstr(status));
    EXPECT_EQ(TheProfileMgr->GetExcessAudioLag(), 15);
  };

  Press(Leader(), {kPadGreen});
  PlayAlong(26);  // All but the last few hits.
  ASSERT_TRUE(Testing());
  Press(Leader(), {kPadRed});
  expectNoChange("stopped");

  Press(Leader(), {kPadGreen});
  ASSERT_TRUE(Testing());
  PlayAlong(12, kPadGreen);  // A guitar's green fret is no hit, so the test times out.
  expectNoChange("stopped");

  Press(Leader(), {kPadGreen});
  PlayAlong(100, kPadDown, 200);
  expectNoChange("uneven");

  Press(Leader(), {kPadUp, kPadGreen});
  EXPECT_EQ(TheProfileMgr->GetExcessAudioLag(), usualLag) << "The last row resets";
}

TEST_F(Training, AClapIsHeardOnEveryBeatOfTheSoundTestAlone) {
  // Starts a test, and gives the times on its clock at which sounds begin, over six beats.
  const auto listen = [&] {
    constexpr float kLoud = 0.1f;
    constexpr float kMsPerSample = 1000.0f / platform::kOutputRate;
    Press(Leader(), {kPadGreen});
    EXPECT_TRUE(RunUntil([] { return Panel().GetAudioTimeMs() > 3.7f * kCycleMs; }));

    std::vector<float> onsets;
    double ms = Panel().GetAudioTimeMs();
    const auto hear = [&](const platform::StereoBlock& block) {
      for (const float sample : block.left) {
        const bool isNew = onsets.empty() || ms > onsets.back() + kCycleMs / 2;
        if (isNew && std::abs(sample) > kLoud) onsets.push_back(ms);
        ms += kMsPerSample;
      }
    };
    TheWiiSynth->GetMixer().SetPump({.listener = hear});
    RunSeconds(6 * kCycleMs / 1000);
    TheWiiSynth->GetMixer().SetPump({});
    Press(Leader(), {kPadRed});
    return onsets;
  };

  OpenCalibration();
  for (int attempt = 0; attempt < 2; ++attempt) {
    const std::vector<float> onsets = listen();
    ASSERT_THAT(onsets, testing::SizeIs(6));
    for (const float ms : onsets) EXPECT_NEAR(std::remainder(ms, kCycleMs), 0, kHalfFrameMs);
  }
  Press(Leader(), {kPadDown});
  EXPECT_THAT(listen(), testing::IsEmpty());
}

TEST_F(Training, AKeyboardsDrumHasNoStroke) {
  Start(true);
  Key("F2");
  Choose({"main_training", "main_calibrate", "cal_video"});
  for (int beat = 1; Testing(); ++beat) {
    const float dueMs = Late(beat * kCycleMs);
    ASSERT_TRUE(RunUntil([&] { return !Testing() || Panel().GetAudioTimeMs() >= dueMs; }));
    if (Testing()) Key("K");
  }
  EXPECT_NEAR(TheProfileMgr->GetExcessVideoLag() + kVideoAllowanceMs, kLateMs, kHalfFrameMs);
}

TEST_F(Training, ADrummersStrokeIsAllowedFor) {
  OpenCalibration(kTrackDrum);
  Press(Leader(), {kPadDown, kPadGreen});
  PlayAlong(100, kPadGreen);
  EXPECT_NEAR(TheProfileMgr->GetExcessVideoLag(), kLateMs - 58 - kVideoAllowanceMs, kHalfFrameMs);
  Press(Leader(), {kPadGreen});
  EXPECT_FALSE(Testing()) << "A stroke too many starts no new test";
}

TEST_F(Training, EscapeStopsATestAndThenLeaves) {
  Start(true);
  Choose({"main_training", "main_calibrate", "cal_audio"});
  ASSERT_TRUE(Testing());
  Key("Escape");
  EXPECT_FALSE(Testing());
  EXPECT_EQ(Screen(), "calibration_screen");
  Key("Escape");
  EXPECT_EQ(Screen(), "main_screen");
  Look("main_from_calibration");
}

TEST_F(Training, WhoeverCalibratesIsAskedForALostController) {
  OpenCalibration();
  mPlayers.clear();
  Settle();
  const auto* dialog = ObjectDir::sMainDir->Find<UIPanel>("event_dialog_panel");
  EXPECT_EQ(dialog->FindInScene<UILabel>("message.lbl")->Text(),
            "Player 1: plug your controller back in, then continue.");
}

TEST_F(Training, AGuitarsSensorsMeasureByThemselves) {
  OpenCalibration();
  const int pad = Leader().PadNum();
  const auto sense = [&](float quiet, float signal) {
    const bool on = std::fmod(Panel().GetAudioTimeMs() + kCycleMs - kLateMs, kCycleMs) < 150;
    Leader().SetAxis(kAxisLX, -(on ? signal : quiet));
    return !Testing();
  };
  // The signal is noticed half a frame late on average, and read by the game a frame after that.
  constexpr float kSeenMs = kLateMs + 3 * kHalfFrameMs;

  Script("{calibration_panel set hardware_mode TRUE}");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(JoypadGetLumiqMode(pad), kLumiqAudioSensor);
  ASSERT_TRUE(RunUntil([&] { return sense(0, 0.6f); }));
  EXPECT_NEAR(TheProfileMgr->GetExcessAudioLag(), kSeenMs - 40.7f + 26, 3);

  Script("{calibration_panel present cal_video}");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(JoypadGetLumiqMode(pad), kLumiqLightSensor);
  ASSERT_TRUE(RunUntil([&] { return sense(0.3f, 0); }));
  EXPECT_NEAR(TheProfileMgr->GetExcessVideoLag(), kSeenMs - 36.7f - kVideoAllowanceMs, 3);

  Press(Leader(), {kPadRed});
  EXPECT_EQ(JoypadGetLumiqMode(pad), kLumiqNormal);
}

TEST_F(Training, TheCreditsRollByThemselvesAndAreLeftAtAnyTime) {
  Start();
  Arrive(kTrackGuitar);
  Choose({"main_extras", "main_credits"});
  ASSERT_EQ(Screen(), "credits_screen");
  const auto firstLine = [] {
    return Script("{{{credits_panel loaded_dir} find credits.lst} first_showing}").Int();
  };
  Press(Leader(), {kPadDown, kPadDown});
  EXPECT_EQ(firstLine(), 0);
  Look("credits");
  RunSeconds(9);
  EXPECT_GT(firstLine(), 3);
  EXPECT_FALSE(Script("{meta meta_music}").Obj<MetaMusic>()->IsPlaying()) << "They have their own";
  Look("credits_rolling");
  EXPECT_TRUE(RunUntil([] { return Screen() == "main_screen"; }, 60));
  Settle();
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "credits_screen");
  EXPECT_EQ(firstLine(), 0);
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Training, CreditsAndPreviewsAreAsLoudAsTheMenusMusic) {
  Start();
  Arrive(kTrackGuitar);
  const auto isHeard = [&] {
    bool heard = false;
    const auto hear = [&](const platform::StereoBlock& block) {
      heard |= std::ranges::any_of(block.left, [](float sample) { return sample != 0; });
    };
    RunSeconds(3);
    TheWiiSynth->GetMixer().SetPump({.listener = hear});
    RunSeconds(1);
    TheWiiSynth->GetMixer().SetPump({});
    return heard;
  };
  const auto expectBothLevels = [&] {
    for (const int volume : {0, 11}) {
      Script(MakeString("{profile_mgr set_background_volume %d}", volume));
      EXPECT_EQ(isHeard(), volume > 0) << Screen();
    }
  };
  Choose({"main_extras", "main_credits"});
  expectBothLevels();
  BackToTitle();
  GoToSongList();
  expectBothLevels();
}

TEST_F(Training, SpokenLinesTakeTurnsAndWaitOutAPause) {
  Start();
  const DataArrayPtr config = Script(R"(((streaming_vo (volume -3) (dir "sfx/streams")
    (events (mute) (hello sync_clap "credits")))))")
                                  .Array();
  VoiceMgr voice(config.Get());
  const auto endsWithin = [&](float seconds) {
    return RunUntil(
        [&] {
          voice.Poll();
          return !voice.HasStream();
        },
        seconds);
  };

  voice.Play("mute");
  voice.Play("unknown");
  EXPECT_FALSE(voice.HasStream());

  voice.Play("hello");  // Two seconds long.
  EXPECT_FALSE(endsWithin(1));
  voice.Play("hello");  // Dropped.
  voice.SetPaused(true);
  EXPECT_FALSE(endsWithin(5));
  voice.SetPaused(false);
  EXPECT_TRUE(endsWithin(1.8f));

  voice.Play("hello");
  EXPECT_FALSE(endsWithin(5)) << "The second file is the long one";
  voice.Abort();
  EXPECT_FALSE(voice.HasStream());
}

TEST_F(Training, AShortSoundLoops) {
  Start();
  StreamPlayer player;
  player.PlayFile("sfx/streams/sync_clap", 0, true);
  const auto plays = [&] {
    player.Poll();
    return player.IsPlaying();
  };
  ASSERT_TRUE(RunUntil(plays));
  EXPECT_FALSE(RunUntil([&] { return !plays(); }, 5));
}

}  // namespace
