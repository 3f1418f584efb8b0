#include "engine/obj/ObjectDir.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/SynthPollable.h"
#include "engine/synth/stream/Stream.h"
#include "engine/synth/voice/WiiFX.h"
#include "support/audio/AudioTest.h"

namespace {

using SynthTest = AudioTest;

TEST_F(SynthTest, SearchesBanksInTheOrderOfRegistration) {
  ObjectDir first, second;
  Vtn::Object plain;
  Fader fader;
  plain.SetName("sound", &first);
  fader.SetName("sound", &second);
  TheSynth->RegisterBank(&first);
  TheSynth->RegisterBank(&second);

  EXPECT_EQ(Script("{synth find sound}").GetObj(), &plain);
  EXPECT_EQ(TheSynth->Find<Fader>("sound"), &fader);
  TheSynth->UnregisterBank(&first);
  EXPECT_EQ(Script("{synth find sound}").GetObj(), &fader);
  TheSynth->UnregisterBank(&second);
  EXPECT_EQ(Script("{synth play sound} {synth find sound}").GetObj(), nullptr);
}

TEST_F(SynthTest, NamesConvertedSamples) {
  EXPECT_EQ(Synth::CacheWav("a/b.wav"), "a/gen/b.wav_wii");
  EXPECT_EQ(Synth::CacheWav("b.wav"), "./gen/b.wav_wii");
  EXPECT_EQ(Synth::CacheWav(""), "");
}

TEST_F(SynthTest, APollableMayCancelOthersAndStartNewOnes) {
  struct Probe : SynthPollable {
    void SynthPoll() override {
      ++polls;
      if (action) action();
    }
    int polls = 0;
    std::function<void()> action;
  } older, newer, late;
  older.StartPolling();
  newer.StartPolling();
  newer.StartPolling();
  newer.action = [&] {
    older.CancelPolling();
    late.StartPolling();
  };

  TheSynth->Poll();
  EXPECT_THAT((std::array{older.polls, newer.polls, late.polls}), testing::ElementsAre(0, 1, 0));
  TheSynth->Poll();
  EXPECT_EQ(late.polls, 1);
}

class NullSynthTest : public AudioTest {
 protected:
  NullSynthTest()
      : AudioTest(R"((use_null_synth 1) (mute 1) (iop (spu_buffers 2))
                     (fx (chain 0) (core_0 (mode 5) (volume 0) (delay 0) (feedback 0))
                                   (core_1 (mode 0) (volume 0) (delay 0) (feedback 0))))") {}
};

TEST_F(NullSynthTest, ItsStreamsAreClocks) {
  const std::unique_ptr<Stream> stream = TheSynth->NewStream("anything", 1500);
  mAudio.Run(100);
  EXPECT_EQ(stream->GetTime(), 1500);
  stream->SetSpeed(0.5f);
  stream->Play();
  mAudio.Run(2000);
  EXPECT_FLOAT_EQ(stream->GetTime(), 2500);

  stream->Resync(0);
  EXPECT_FALSE(stream->IsPlaying());
  EXPECT_NE(&stream->ChannelFaders(30), &stream->ChannelFaders(31));
}

TEST_F(NullSynthTest, MutingOverridesTheMasterVolume) {
  Script("{synth set_master_vol 0}");
  TheSynth->Poll();
  EXPECT_EQ(Script("{synth master_vol}").Float(), -96);
}

TEST_F(NullSynthTest, HasNoEffectPresets) { EXPECT_FALSE(TheWiiFX->SetReverb(0, true)); }

TEST_F(NullSynthTest, BudgetsMemoryFromTheConfiguration) {
  EXPECT_EQ(Script("{synth spu_overhead}").Int(), 2 * 2048 + 20496 + 131072 + 44512);
}

}  // namespace
