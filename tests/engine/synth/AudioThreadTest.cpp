#include <cstdlib>
#include <thread>

#include "engine/synth/SynthWii.h"
#include "engine/synth/stream/SlipTrack.h"
#include "engine/synth/stream/Stream.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/SynthSample.h"
#include "engine/synth/voice/WiiFX.h"
#include "platform/machine/Clock.h"
#include "support/audio/AudioTest.h"

namespace {

/// The audio system on the machine's own clock, with the output driver that a test names.
class AudioThreadTest : public EngineTest {
 protected:
  AudioThreadTest() : EngineTest(AudioRig::Config("(stream_buf_size 0.5)")) {
    mDisc.Write("song.mogg", MoggFile(MakeTones({500, 900}, 1)));
    mDisc.Write("gen/hit.wav_wii", SampleFile(MakeTones({700}, 0.05)));
    platform::Clock::SetStepped(false);
  }
  ~AudioThreadTest() override { SynthTerminate(); }

  /// Plays the song to its end while changing everything that the audio thread reads.
  void PlayBusily(const char* driver) {
    setenv("SDL_AUDIODRIVER", driver, 1);
    SynthInit();
    const auto stream = TheSynth->NewStream("song");
    SlipTrack guitar(stream.get(), 1);
    const auto sample = Vtn::Object::New<SynthSample>();
    std::unique_ptr<SampleInst> hit;
    while (!stream->IsReady()) TheSynth->Poll();
    stream->Play();

    for (int change = 0; !stream->IsFinished(); std::this_thread::yield()) {
      TheSynth->Poll();
      if (stream->GetTime() < 20 * change) continue;
      ++change;
      guitar.SetOffset(-change);
      guitar.SetSpeed(0.9f);
      stream->SetPitchShift(1, change % 2);
      stream->SetVolume(0, -change % 20);
      stream->SetFX(0, true);
      TheWiiFX->SetFX(0, change % 6);
      sample->SetFile("hit.wav");
      hit = sample->NewInst();
      hit->Start();
    }
    EXPECT_GT(stream->GetTime(), 1000);
  }
};

// Run under ThreadSanitizer, this shows that the two threads share nothing unguarded.
TEST_F(AudioThreadTest, PlaysASongThroughASoundCard) { PlayBusily("dummy"); }

TEST_F(AudioThreadTest, PlaysASongWithoutOne) { PlayBusily("none"); }

}  // namespace
