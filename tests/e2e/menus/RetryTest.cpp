#include <cmath>

#include "e2e/menus/MenuTest.h"
#include "engine/synth/SynthWii.h"
#include "game/hud/SongClock.h"
#include "support/audio/Recording.h"

namespace {

/// A song that is played again, by the buttons of each instrument.
class Retry : public MenuTest, public testing::WithParamInterface<TrackType> {
 protected:
  /// What comes before the first note.
  struct CountIn {
    std::vector<float> loudness;
    std::vector<Picture::Color> look;
  };

  ~Retry() override { Quit(); }

  void StartSong() {
    Start();
    Arrive(GetParam()).SetIdle(true);
    GoToSongList();
    Press(Leader(), {kPadGreen});
    AcceptSetup();
    mRecording.StartRecording(dynamic_cast<SynthWii&>(*TheSynth).GetMixer());
    Script("{new Object misses (count 0) (miss {++ [count]})} {player0 add_sink misses (miss)}");
  }

  void WaitForSong(float seconds) {
    ASSERT_TRUE(RunUntil([&] { return SongClockMs() >= seconds * 1000; }));
  }

  CountIn Attend() {
    constexpr int kCells = 16;
    constexpr float kStepSeconds = 0.25f;
    CountIn countIn;
    WaitForSong(-1);
    Script("{world_panel set_showing FALSE}");
    DrawPicture([this] { RunFrames(1); });
    const Picture picture = Screenshot(MakeString("menus/count_in_%d_%d", GetParam(), mAttempt++));
    Script("{world_panel set_showing TRUE}");
    for (int cell = 0; cell < kCells * kCells; ++cell) {
      const float x = static_cast<float>(cell % kCells) / kCells;
      const float y = static_cast<float>(cell / kCells) / kCells;
      countIn.look.push_back(picture.Average({x, y, 1.0f / kCells, 1.0f / kCells}));
    }
    for (float seconds = 0; seconds < 2; seconds += kStepSeconds) {
      WaitForSong(seconds);
      countIn.loudness.push_back(mRecording.Peak(kStepSeconds * 1000));
    }
    return countIn;
  }

  static void ExpectSame(const CountIn& attempt, const CountIn& first) {
    for (size_t i = 0; i < first.look.size(); ++i) {
      const auto [red, green, blue, alpha] = first.look[i];
      EXPECT_THAT(attempt.look[i], IsColor(red, green, blue, 8)) << "in cell " << i;
    }
    for (size_t i = 0; i < first.loudness.size(); ++i) {
      EXPECT_NEAR(attempt.loudness[i], first.loudness[i], 0.05f) << "in step " << i;
    }
  }

  Recording mRecording;
  int mAttempt = 0;
};

TEST_P(Retry, BeginsAsTheFirstAttemptDidAndNoPressOnAPageIsAMiss) {
  StartSong();
  const CountIn first = Attend();
  RunSeconds(5);
  Press(Leader(), {kPadStart, kPadDown, kPadGreen});
  Press(Leader(), {kPadStart, kPadStart});
  PlayUntil("game_screen");
  Tap(Leader(), kPadRed);
  ExpectSame(Attend(), first);

  PlayUntil("losing_screen");
  for (const JoypadButton button : {kPadRed, kPadYellow, kPadBlue, kPadGreen, kPadDown}) {
    Tap(Leader(), button);
  }
  PlayUntil("lose_screen");
  Press(Leader(), {kPadGreen});
  ExpectSame(Attend(), first);
  EXPECT_EQ(Script("{misses get count}"), 0);
}

INSTANTIATE_TEST_SUITE_P(Menus, Retry, testing::Values(kTrackGuitar, kTrackDrum, kTrackVocals));

}  // namespace
