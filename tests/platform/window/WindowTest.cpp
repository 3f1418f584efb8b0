#include <SDL.h>
#include <gtest/gtest.h>

#include "platform/machine/Thread.h"
#include "platform/window/Window.h"

using namespace platform;

namespace {

int sRefreshRate = 0;
int sSwapInterval = 0;

}  // namespace

// These take the place of the library's own, for a display that changes.
extern "C" int SDL_GetCurrentDisplayMode(int, SDL_DisplayMode* mode) {
  mode->refresh_rate = sRefreshRate;
  return 0;
}

extern "C" int SDL_GL_SetSwapInterval(int interval) {
  sSwapInterval = interval;
  return 0;
}

TEST(Window, CentresAWidescreenPictureBetweenBars) {
  EXPECT_EQ(FitWidescreen(1920, 1080), (PixelRect{0, 0, 1920, 1080}));
  EXPECT_EQ(FitWidescreen(1280, 1024), (PixelRect{0, 152, 1280, 720}));
  EXPECT_EQ(FitWidescreen(2560, 1080), (PixelRect{320, 0, 1920, 1080}));
}

TEST(Window, OpensWithoutADisplayAndLendsItsContextToAnotherThread) {
  std::string error;
  const auto window = Window::Open({.width = 320, .height = 180, .offscreen = true}, error);
  ASSERT_TRUE(window) << error;
  EXPECT_EQ(window->Picture(), (PixelRect{0, 0, 320, 180}));

  window->ReleaseContext();
  Thread("splash", [&](Thread&) {
    EXPECT_TRUE(window->AcquireContext());
    window->Present();
    window->ReleaseContext();
  });
  EXPECT_TRUE(window->AcquireContext());
}

TEST(Window, EachTapOfF11SwitchesFullScreenEvenIfItIsOverWithinAFrame) {
  std::string error;
  const auto window = Window::Open({.width = 320, .height = 180, .offscreen = true}, error);
  ASSERT_TRUE(window) << error;
  for (const bool fullscreen : {true, false}) {
    for (const Uint32 type : {SDL_KEYDOWN, SDL_KEYUP}) {
      SDL_Event event{.type = type};
      event.key.keysym.scancode = SDL_SCANCODE_F11;
      SDL_PushEvent(&event);
    }
    window->Poll();
    window->Poll();
    EXPECT_EQ(window->IsFullscreen(), fullscreen);
  }
}

TEST(Window, WaitsOnlyForADisplayThatIsFastEnoughWhereverItIsMoved) {
  std::string error;
  const auto window = Window::Open({.width = 320, .height = 180, .offscreen = true}, error);
  ASSERT_TRUE(window) << error;
  for (const int rate : {60, 30, 144}) {
    sRefreshRate = rate;
    window->Present();
    EXPECT_EQ(sSwapInterval, rate >= 60) << rate;
  }
  window->SetVerticalSync(false);
  window->Present();
  EXPECT_EQ(sSwapInterval, 0);
}

// In a process of its own, since SDL keeps some memory of the attempt.
TEST(Window, SaysSoWhenTheDisplayCannotBeReached) {
  const auto open = [] {
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,offscreen");
    setenv("DISPLAY", ":65535", 1);
    std::string error;
    const bool opened = Window::Open({.width = 320, .height = 180}, error) != nullptr;
    fprintf(stderr, "%s\n", error.c_str());
    _exit(opened);
  };
  EXPECT_EXIT(open(), testing::ExitedWithCode(0), "the display cannot be reached");
}
