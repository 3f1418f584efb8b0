#include <gtest/gtest.h>

#include "platform/machine/Thread.h"
#include "platform/window/Window.h"

using namespace platform;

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
