#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "support/TempFolder.h"

namespace platform {
namespace {

/// SDL writes to a file what it would play.
class SoundCardTest : public testing::Test {
 protected:
  SoundCardTest() {
    Clock::SetStepped(true);
    setenv("SDL_AUDIODRIVER", "disk", 1);
  }
  static void SendSoundTo(const std::string& path) { setenv("SDL_DISKAUDIOFILE", path.c_str(), 1); }
  bool IsHeard(Mixer& mixer) const {
    SendSoundTo(mFolder.PathOf("heard.raw"));
    for (int tries = 0; tries < 10'000 && mFolder.Read("heard.raw").empty(); ++tries) {
      Clock::Step(Clock::kNanosPerSecond);
      mixer.Poll();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return !mFolder.Read("heard.raw").empty();
  }

  const TempFolder mFolder;
};

TEST_F(SoundCardTest, PlaysOnWhenAnOutputIsPulledOutAndAnotherComes) {
  Mixer mixer;
  SendSoundTo("/dev/full");  // SDL takes a failed write for a lost device.
  ASSERT_TRUE(mixer.OpenSoundCard());
  EXPECT_TRUE(IsHeard(mixer));
}

TEST_F(SoundCardTest, PlaysOnceThereIsAnOutput) {
  Mixer mixer;
  SendSoundTo(mFolder.PathOf("missing/heard.raw"));
  ASSERT_FALSE(mixer.OpenSoundCard());
  EXPECT_TRUE(IsHeard(mixer));
}

}  // namespace
}  // namespace platform
