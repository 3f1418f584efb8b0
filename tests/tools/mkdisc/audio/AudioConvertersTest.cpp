#include <filesystem>

#include "engine/obj/ObjDirPtr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/synth/stream/WaveFile.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/SynthSample.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/audio/AudioConverters.h"
#include "platform/machine/Storage.h"
#include "support/audio/AudioTest.h"
#include "support/scene/SceneFixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class AudioConvertersTest : public AudioTest {
 protected:
  ~AudioConvertersTest() override { std::remove((mDisc.Path() + ".manifest").c_str()); }

  void PutWave(const char* path, double hz, double seconds, int sampleRate = 44100) {
    const mkdisc::AudioClip tone = MakeTones({hz}, seconds, 8192, sampleRate);
    mData.Write(path, "");
    WriteWav(mData.PathOf(path), sampleRate,
             std::vector<int16_t>(tone.channels[0].begin(), tone.channels[0].end()));
  }

  void PutOgg(const char* path, const mkdisc::AudioClip& clip) {
    const std::string mogg = MoggFile(clip);
    mData.Write(path, mogg.substr(mogg.find("OggS")));
  }

  std::vector<String> Build() {
    mkdisc::Toolset toolset;
    mkdisc::AddAudioConverters(toolset);
    return BuildDisc({mData.Path(), mDisc.Path()}, toolset).errors;
  }

  TempFolder mData;
  SceneFixture mScenes;
};

TEST_F(AudioConvertersTest, TracksBecomeTheChannelsOfOneStream) {
  PutWave("song/stems/bass.wav", 200, 0.5);
  PutOgg("song/stems/keys.ogg", MakeTones({500, 900}, 1));
  mData.Write("song/a.tracks", R"((files "stems/bass.wav" "stems/keys.ogg"))");
  ASSERT_THAT(Build(), IsEmpty());
  EXPECT_EQ(mDisc.Read("song/stems/gen/bass.wav_wii"), "");

  const std::unique_ptr<Stream> stream = TheSynth->NewStream("song/a");
  mAudio.Run(500);
  stream->SetVolume(1, -96);
  stream->Play();
  mAudio.Run(400);
  EXPECT_NEAR(mAudio.ToneLevel(200), 0.25, 0.02);
  EXPECT_LT(mAudio.ToneLevel(500), 0.005);
  mAudio.Run(500);
  EXPECT_LT(mAudio.ToneLevel(200), 0.005);
  EXPECT_NEAR(mAudio.ToneLevel(900), 0.25, 0.02);
}

TEST_F(AudioConvertersTest, AScenePlaysConvertedSamples) {
  PutWave("hit.wav", 500, 0.1, 22050);
  PutWave("sfx/stems/hum.wav", 900, 0.1);
  mData.Write("sfx/hum.sample", R"((file "stems/hum.wav") (adaptive 1) (loop_start 49))");
  ASSERT_THAT(Build(), IsEmpty());

  const auto bank = mScenes.LoadObjects(R"((SynthSample hit (file "hit.wav") (looped 1))
                                           (SynthSample hum (file "sfx/hum.wav"))
                                           (SynthFader crowd (level -3)))");
  ASSERT_TRUE(bank);
  EXPECT_EQ(bank->Find<Fader>("crowd")->GetVal(), -3);
  EXPECT_EQ(bank->Find<SynthSample>("hum")->GetFormat(), SampleData::kAdaptivePcm);
  const auto hit = bank->Find<SynthSample>("hit")->NewInst();
  const auto hum = bank->Find<SynthSample>("hum")->NewInst();
  hit->Start();
  hum->Start();
  mAudio.Run(1000);
  EXPECT_NEAR(mAudio.ToneLevel(500), 0.25, 0.005);
  EXPECT_NEAR(mAudio.ToneLevel(900), 0.25, 0.005);
}

TEST_F(AudioConvertersTest, SaysWhatIsWrongWithASource) {
  PutWave("stems/a.wav", 200, 0.1);
  PutWave("stems/slow.wav", 200, 0.1, 32000);
  mData.Write("stems/text.wav", "RIFF, but no more than that");
  const std::pair<const char*, const char*> cases[] = {
      {R"((files "stems/a.wav" "stems/slow.wav"))", "stems/slow.wav is at 32000 Hz"},
      {R"((files "stems/text.wav"))", "stems/text.wav is no WAVE"},
      {R"((files "stems/gone.wav"))", "cannot read stems/gone.wav"},
      {"(files)", "cannot encode 0 channels"},
      {"(quality 1)", "files"},
  };
  for (const auto& [recipe, error] : cases) {
    mData.Write("a.tracks", recipe);
    EXPECT_THAT(Build(), ElementsAre(HasSubstr(error)));
  }
}

TEST_F(AudioConvertersTest, ABankSynthesisesItsCues) {
  const auto buildBank = [this](const char* layers) {
    mData.Write("sfx/a.bank", MakeString(R"(#include cue.inc
      (SynthDir "a") (SynthFader "sfx_level.fade") {cue chime (%s) -3})",
                                         layers));
    return Build();
  };
  std::filesystem::copy(DUVI_DATA_DIR "/layouts", mData.PathOf("layouts"));
  mData.Write("sfx/cue.inc", *platform::ReadWholeFile(DUVI_DATA_DIR "/sfx/cue.inc"));
  for (const char* mistake :
       {"", "(organ 1 A4)", "(sine 1 H4)", "(sine 1)", "(noise 1 (echo 1))"}) {
    EXPECT_THAT(buildBank(mistake), ElementsAre(HasSubstr("/sfx/"))) << mistake;
  }
  ASSERT_THAT(buildBank("(sine 0.3 A4 (hold 1)) (square 0.3 Cs5 (at 0.3) (hold 1) (gain -6))"),
              IsEmpty());

  ObjDirPtr<ObjectDir> bank;
  bank.LoadFile(FilePath("sfx/a.vesk"));
  TheSynth->Play("chime.cue");
  mAudio.Run(250);
  EXPECT_NEAR(mAudio.ToneLevel(440), 0.5, 0.02);
  mAudio.Run(300);
  EXPECT_NEAR(mAudio.ToneLevel(554.37), 0.25, 0.02);
  EXPECT_NEAR(mAudio.ToneLevel(3 * 554.37), 0.25 / 3, 0.01);
}

}  // namespace
