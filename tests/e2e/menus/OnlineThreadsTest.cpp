// The game as it is played, with its network and its sound on threads of their own. The other tests
// step the clock, and then nearly everything runs on the main thread.

#ifdef __SANITIZE_THREAD__  // Otherwise it would find nothing that they do not.

#include <cstdlib>

#include "e2e/menus/OnlinePlay.h"
#include "engine/synth/SynthWii.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "support/audio/Singer.h"

namespace {

TEST_F(OnlinePlay, TwoMachinesTalkAndPlayInRealTime) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Gather({kTrackBass, kTrackVocals});
  for (const Who who : Alive()) {
    On(who, [] {
      platform::Clock::SetStepped(false);
      EXPECT_TRUE(TheWiiSynth->GetMixer().OpenSoundCard());
    });
  }
  Meet();
  On(kBob, [this] {
    mPlayers.front().Voice().Sing(57);
    Leader().Press(kPadL2, true);
  });
  Step(2 * App::kFramesPerSecond);
  On(kBob, [this] { Leader().Press(kPadL2, false); });
  StartSong();
  AwaitScreen("results_screen", Alive(), kLongestSongSeconds);
  mBackEnd->Kill();
  Step(App::kFramesPerSecond);
}

}  // namespace

#endif
