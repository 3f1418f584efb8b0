#include <cmath>
#include <numbers>

#include "engine/synth/stream/WaveFile.h"
#include "game/vocals/analysis/VocalEvaluator.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/song/SongConverters.h"
#include "mkdisc/song/SpeechReference.h"
#include "support/EngineTest.h"
#include "support/TempFolder.h"

namespace {

using SongConvertersTest = EngineTest;

TEST_F(SongConvertersTest, AChartAndTracksBecomeAPackWhoseTextsAreLatin1) {
  constexpr int kSampleRate = 44100;
  TempFolder source, packs;
  source.Write("songs/cafe/notes.mid", "chart");
  source.Write("songs/cafe/cafe.song", R"((record (name "Café") (artist "Nobody"))
      (chart "notes.mid") (tracks (backing "hush.wav") (drum "hush.wav") (vocals "hum.wav")))");
  std::vector<int16_t> samples(kSampleRate);
  WriteWav(source.PathOf("songs/cafe/hush.wav"), kSampleRate, samples);
  for (int i = 0; i < kSampleRate; ++i) samples[i] = i % 100 < 50 ? 1000 : -1000;
  WriteWav(source.PathOf("songs/cafe/hum.wav"), kSampleRate, samples);
  mkdisc::Toolset toolset;
  mkdisc::AddSongConverters(toolset);
  ASSERT_THAT(BuildDisc({source.Path(), packs.PathOf("pack")}, toolset).errors, testing::IsEmpty());

  EXPECT_EQ(packs.Read("pack/songs/cafe/cafe.mid"), "chart");
  const DataArrayPtr file = Data(packs.Read("pack/songs/cafe/songs.dta"));
  const DataArray* record = file->FindArray("cafe");
  EXPECT_EQ(record->Find<String>("name"), "Caf\xE9");
  const DataArrayPtr tracks = record->FindArray("song")->Find<DataArrayPtr>("tracks");
  EXPECT_EQ(tracks->Find<DataArrayPtr>("drum")->Int(0), 1);
  EXPECT_GT(packs.Read("pack/songs/cafe/cafe.pan").size(), 1000) << "to judge spoken words by";
}

TEST(SpeechReferenceTest, TheGameReadsTheRecordedVoiceAtAnySampleRate) {
  TempFolder folder;
  for (const int sampleRate : {44100, 48000}) {
    mkdisc::AudioClip voice{sampleRate, {std::vector<float>(2 * sampleRate)}};
    for (int i = 0; i < sampleRate; ++i) {
      voice.channels[0][i] =
          0.01f * std::sin(2 * std::numbers::pi_v<float> * 1062.5f * i / sampleRate);
    }
    const std::vector<uint8_t> file = mkdisc::SpeechReferenceBytes(voice);
    folder.Write("a.pan", String(reinterpret_cast<const char*>(file.data()), file.size()));
    VocalEvaluator evaluator;
    ASSERT_TRUE(evaluator.UseReferenceFile(folder.PathOf("a.pan")));
    const auto humming = evaluator.GetAnalyses(500);
    ASSERT_TRUE(humming && humming->size() == 1);
    EXPECT_TRUE(VocalEvaluator::IsVoiced(humming->front()));
    EXPECT_EQ(humming->front().peaks[8], 255) << sampleRate;
    const auto silent = evaluator.GetAnalyses(1500);
    EXPECT_TRUE(silent && silent->empty());
    EXPECT_FALSE(evaluator.GetAnalyses(2100));
  }
}

TEST(SpeechReferenceTest, ASilentTrackIsNoReference) {
  EXPECT_EQ(mkdisc::SpeechReferenceBytes({48000, {std::vector<float>(48000)}}).size(), 4);
  EXPECT_EQ(mkdisc::SpeechReferenceBytes({}).size(), 4);
}

}  // namespace
