#include <cmath>

#include "engine/obj/ObjectDir.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/MemStream.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/SynthSample.h"
#include "mkdisc/audio/SampleWriter.h"
#include "support/audio/AudioTest.h"

namespace {

class SampleTest : public AudioTest {
 protected:
  void Load(const std::string& file) {
    mDisc.Write("sfx/gen/hit.wav_wii", file);
    mSample->SetFile("sfx/hit.wav");
  }

  void Load(const std::vector<uint8_t>& file) { Load(std::string(file.begin(), file.end())); }

  std::unique_ptr<SampleInst> Play() {
    std::unique_ptr<SampleInst> inst = mSample->NewInst();
    inst->Start();
    return inst;
  }

  std::unique_ptr<SynthSample> mSample = Vtn::Object::New<SynthSample>();
};

TEST_F(SampleTest, PlaysOnceAtTheCombinedLevelAndSpeed) {
  Load(SampleFile(MakeTones({500}, 1, 0.5f, 24000)));
  EXPECT_EQ(mSample->LengthMs(), 1000);
  const auto inst = mSample->NewInst();
  inst->SetBankVolume(-12);
  inst->SetVolume(-8);
  inst->SetBankSpeed(4);
  inst->Start();
  inst->SetSpeed(0.5f);
  mAudio.Run(490);
  EXPECT_NEAR(mAudio.ToneLevel(1000), 0.05, 0.001);
  EXPECT_TRUE(inst->IsPlaying());
  mAudio.Run(20);
  EXPECT_FALSE(inst->IsPlaying());
}

TEST_F(SampleTest, PansCircleTheListener) {
  Load(SampleFile({48000, {std::vector(100, 0.5f)}}));
  mSample->SetIsLooped(true);
  const auto inst = Play();
  const std::pair<float, int> cases[] = {{0, 63}, {1, 127}, {-1, 0},    {2, 127}, {3.5, 95},
                                         {4, 63}, {-4, 63}, {-3.5, 31}, {8, 63},  {7, 0}};
  for (const auto& [pan, position] : cases) {
    inst->SetPan(pan);
    mAudio.Run(20);
    const double angle = std::atan2(mAudio.Right().back(), mAudio.Left().back());
    EXPECT_NEAR(angle / (M_PI / 2) * 127, position, 0.01) << pan;
  }
}

TEST_F(SampleTest, AdaptiveDataLoopsByItsOwnHeader) {
  // The loop is a whole number of cycles, and starts in the middle of a packet.
  const mkdisc::AudioClip tone = MakeTones({480}, 0.1, 0.5f, 48000);
  Load(mkdisc::EncodeSample(tone, {.adaptive = true, .loopStart = 300}));
  const auto inst = mSample->NewInst();
  inst->SetPan(-1);
  inst->Start();
  mAudio.Run(500);
  for (size_t i = 20; i < mAudio.Left().size(); ++i) {
    ASSERT_NEAR(mAudio.Left()[i], tone.channels[0][i % 100], 0.004) << i;
  }
}

TEST_F(SampleTest, AnInstanceOutlivesItsSample) {
  Load(SampleFile(MakeTones({500}, 1)));
  const auto inst = Play();
  mSample.reset();
  mAudio.Run(200);
  EXPECT_NEAR(mAudio.ToneLevel(500), 0.25, 0.005);
}

TEST_F(SampleTest, DamagedDataIsNeverPlayedOutOfBounds) {
  constexpr size_t kSizeField = 16, kData = 21;
  const auto good =
      mkdisc::EncodeSample(MakeTones({500}, 0.05), {.adaptive = true, .loopStart = 0});
  for (const size_t positionField : {16, 20, 24}) {
    std::vector<uint8_t> file = good;
    std::fill_n(&file[kData + positionField], 4, 0xff);
    Load(file);
    const auto inst = Play();
    mAudio.Run(200);
  }

  std::vector<uint8_t> file = good;
  file[kSizeField] = 95, file[kSizeField + 1] = 0;
  Load(file);
  const auto inst = Play();
  mAudio.Run(200);
  EXPECT_FALSE(inst->IsPlaying());

  for (const uint8_t top : {0x7f, 0xff}) {
    file[kSizeField + 3] = top;
    Load(file);
    EXPECT_EQ(mSample->NewInst(), nullptr);
    EXPECT_EQ(mWarnings.Take("is damaged"), 1);
  }
  file[0] = 12;
  Load(file);
  EXPECT_EQ(mWarnings.Take("can't load new SampleData: sfx/hit.wav"), 1);
  mSample->SetFile("missing.wav");
  EXPECT_EQ(mWarnings.Take("missing.wav"), 1);
}

TEST_F(SampleTest, ReadsEachRevisionOfItsRecord) {
  mDisc.Write("gen/a.wav_wii", SampleFile(MakeTones({500}, 1, 0.5f, 8000)));
  for (const bool cacheMode : {false, true}) {
    TheLoadMgr->SetCacheMode(cacheMode);
    for (int rev = 1; rev <= 5; ++rev) {
      SCOPED_TRACE(MakeString("revision %i, cache mode %i", rev, cacheMode));
      const bool inlineData = cacheMode && rev == 5;
      MemStream record;
      record << rev;
      if (rev >= 2) Vtn::Object().Save(record);
      record << "a.wav" << true << 7;
      if (rev >= 3) record << 9;
      if (inlineData) record << 10 << 1 << 1 << 22050 << 2 << int16_t{5};
      record.Seek(0);

      const auto sample = Vtn::Object::New<SynthSample>();
      sample->Load(record);
      EXPECT_TRUE(record.Eof() && !record.Fail());
      EXPECT_EQ(sample->Property("loop_start_sample").Int(), 7);
      EXPECT_EQ(sample->Property("loop_end_sample").Int(), rev >= 3 ? 9 : -1);
      EXPECT_EQ(sample->Property("sample_rate").Int(), inlineData ? 22050 : cacheMode ? 0 : 8000);
    }
  }
}

TEST_F(SampleTest, TellsItsSizeInOtherFormats) {
  Load(SampleFile({8000, {std::vector(1793, 0.0f)}}));
  const int expected[] = {3586, 3586, 17 * 64, 358, 2 * 192, 1054 + 96, 0};
  for (int format = 0; format < 7; ++format) {
    EXPECT_EQ(mSample->GetSampleData().SizeAs(SampleData::Format{format}), expected[format]);
  }
  EXPECT_EQ(mSample->Property("bank_size_kb_ps2").Str(), "0");
  ObjectDir bank;
  mSample->SetName("hit", &bank);
  EXPECT_EQ(mSample->Property("bank_size_kb_ps2").Str(), "2 kB");
  mSample.reset();
}

TEST_F(SampleTest, AnInterruptionResumesOnlyWhatItStopped) {
  Load(SampleFile(MakeTones({500}, 5)));
  auto held = Play();
  held->Pause(true);
  TheWiiSynth->PauseVoices(true);
  TheWiiSynth->PauseVoices(false);
  mAudio.Run(100);
  EXPECT_EQ(mAudio.Peak(), 0);

  // What was owed to a voice that has gone does not pass to the next one in its place.
  TheWiiSynth->PauseVoices(true);
  held.reset();
  TheWiiSynth->PauseVoices(false);
  const auto next = Play();
  TheWiiSynth->PauseVoices(true);
  TheWiiSynth->PauseVoices(false);
  mAudio.Run(200);
  EXPECT_NEAR(mAudio.ToneLevel(500), 0.25, 0.005);
}

TEST_F(SampleTest, TheNinetySeventhInstanceIsSilent) {
  Load(SampleFile(MakeTones({500}, 1)));
  std::vector<std::unique_ptr<SampleInst>> insts;
  for (int i = 0; i < 97; ++i) insts.push_back(Play());
  EXPECT_TRUE(insts[95]->IsPlaying());
  EXPECT_FALSE(insts[96]->IsPlaying());
}

}  // namespace
