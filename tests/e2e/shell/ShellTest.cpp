#include <SDL.h>

#include <csignal>

#include "e2e/harness/AppTest.h"
#include "engine/os/input/Joypad.h"
#include "platform/input/VirtualDevice.h"
#include "platform/machine/Clock.h"
#include "platform/window/Window.h"

using platform::Clock;
using Shell = AppTest;

TEST_F(Shell, RunsSixtyFramesASecondAndDoesNotRushAfterALateOne) {
  Launch({"--frames", "62"});
  const double start = Clock::Millis();
  RunFrames(60);
  EXPECT_NEAR(Clock::Millis() - start, 1000, 0.001);

  Clock::Step(Clock::kNanosPerSecond);
  Game().Run();
  EXPECT_NEAR(Clock::Millis() - start, 2000 + 1000.0 / 60, 0.001);
}

TEST_F(Shell, EndsOnWindowCloseOnSignalsAndByScriptAndStartsAgain) {
  const std::function<void()> kWaysToEnd[] = {
      [] { platform::Window::Current()->RequestClose(); },
      [] { std::raise(SIGINT); },
      [] { std::raise(SIGTERM); },
      // A terminal that is closed sends it more than once.
      [] { std::raise(SIGHUP), std::raise(SIGHUP); },
      [] { Script("{exit}"); },
  };
  for (const auto& end : kWaysToEnd) {
    Launch();
    RunFrames(1);
    EXPECT_FALSE(Game().ShouldExit());
    end();
    EXPECT_TRUE(RunUntil([&] { return Game().ShouldExit(); }, 0.1f));
    Quit();
  }
}

TEST_F(Shell, SeesVirtualPads) {
  Launch();
  Plug("wii_roguitar");
  Plug("wii_rodrums").Press(kPadOrange);
  RunFrames(1);
  EXPECT_EQ(JoypadControllerType(1), "wii_rodrums");
  EXPECT_TRUE(JoypadGetData(1)->IsHeld(kPadOrange));
}

TEST_F(Shell, LetsTheScreenGoDarkOnlyWhenNoControllerHasBeenPressedForMinutes) {
  constexpr float kSeconds = 10;
  constexpr int64_t kLongRestNanos = 6 * 60 * Clock::kNanosPerSecond;
  Launch();
  VirtualPad& pad = Plug("wii_roguitar");
  RunSeconds(kSeconds);
  EXPECT_FALSE(SDL_IsScreenSaverEnabled());
  Clock::Step(kLongRestNanos);
  RunFrames(1);
  EXPECT_TRUE(SDL_IsScreenSaverEnabled());
  Tap(pad, kPadBlue);
  EXPECT_FALSE(SDL_IsScreenSaverEnabled());
}

TEST_F(Shell, LetsKeysPastTheWindow) {
  Launch({}, true);
  platform::SimulateKey("G", true);
  RunFrames(1);
  EXPECT_TRUE(JoypadPollWiiRemotes());
}

TEST_F(Shell, DrawsFramesAtTheWindowsResolutionUnderItsDebugOverlays) {
  Launch({"--width", "960", "--height", "600"});
  Script("{ui goto_screen {new UIScreen empty_screen}}");
  Script("{rnd set_clear_color 0 0.25 0.5} {rnd toggle_overlay stats} {rnd toggle_overlay rate}");
  RunFrames(10);
  const Picture picture = Screenshot("shell/overlays");
  EXPECT_EQ(picture.Size(), (platform::gpu::Size{960, 540}));
  EXPECT_THAT(picture.At(0.5f, 0.9f), IsColor(0, 64, 128));
  EXPECT_GT(picture.Share(IsColor(255, 255, 255), {0, 0, 0.2f, 0.4f}), 0.01f);

  Script("{rnd set_app_draw FALSE}");
  RunFrames(1);
  EXPECT_THAT(Screenshot("shell/dimmed").At(0.5f, 0.9f), IsColor(0, 6, 13));
}
