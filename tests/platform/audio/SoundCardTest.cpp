#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "support/TempFolder.h"

namespace platform {
namespace {

TEST(SoundCardTest, PlaysOnWhenAnOutputIsPulledOutAndAnotherComes) {
  const TempFolder folder;
  Clock::SetStepped(true);
  Mixer mixer;
  setenv("SDL_AUDIODRIVER", "disk", 1);
  setenv("SDL_DISKAUDIOFILE", "/dev/full", 1);  // SDL takes a failed write for a lost device.
  ASSERT_TRUE(mixer.OpenSoundCard());

  setenv("SDL_DISKAUDIOFILE", folder.PathOf("heard.raw").c_str(), 1);
  for (int tries = 0; tries < 10'000 && folder.Read("heard.raw").empty(); ++tries) {
    Clock::Step(Clock::kNanosPerSecond);
    mixer.Poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_FALSE(folder.Read("heard.raw").empty());
}

}  // namespace
}  // namespace platform
