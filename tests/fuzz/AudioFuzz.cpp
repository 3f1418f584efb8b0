#include "engine/synth/stream/StreamTest.h"
#include "engine/synth/stream/WaveFile.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/SynthSample.h"
#include "mkdisc/audio/SampleWriter.h"
#include "support/fuzz/Fuzz.h"
#include "support/fuzz/OggPages.h"

namespace {

class AudioFuzz : public StreamTest {
 protected:
  /// Plays from the start and from a little way in, and round a loop.
  bool PlayStream(std::string_view name, std::string_view file) {
    mDisc.Write(name, file);
    bool played = true;
    for (const float startMs : {0, 40}) {
      Open(startMs).SetJump(80, 10, "");
      for (int poll = 0; poll < 10 && !mStream->IsReady(); ++poll) mAudio.Run(1);
      mStream->Play();
      mAudio.Run(100);
      played = played && !mStream->Fail();
      mStream.reset();
    }
    mAudio.Clear();
    mWarnings.Take();
    return played;
  }
};

TEST_F(AudioFuzz, Mogg) {
  Fuzz({MoggFile(MakeTones({500, 900}, 0.3, 0.25f, 8000))},
       [&](std::string_view file) { return PlayStream("song.mogg", Resealed(file)); });
}

TEST_F(AudioFuzz, Wave) {
  WriteWav(mDisc.PathOf("song.wav"), 8000, std::vector<int16_t>(1000, 20000));
  Fuzz({mDisc.Read("song.wav")},
       [&](std::string_view file) { return PlayStream("song.wav", file); });
}

TEST_F(AudioFuzz, Sample) {
  const mkdisc::AudioClip clip = MakeTones({500}, 0.01);
  Fuzz({SampleFile(clip), FuzzSeed(mkdisc::EncodeSample(clip, {.adaptive = true, .loopStart = 0}))},
       [&](std::string_view file) {
         mDisc.Write("gen/hit.wav_wii", file);
         const auto sample = Vtn::Object::New<SynthSample>();
         sample->SetFile("hit.wav");
         const std::unique_ptr<SampleInst> voice = sample->NewInst();
         if (voice) voice->Start();
         mAudio.Run(30);
         mAudio.Clear();
         mWarnings.Take();
         return voice != nullptr;
       });
}

}  // namespace
