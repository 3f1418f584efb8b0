#include <cmath>
#include <numbers>

#include "engine/synth/stream/WaveFile.h"
#include "game/vocals/analysis/VocalEvaluator.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/song/SongConverters.h"
#include "mkdisc/song/SpeechReference.h"
#include "support/EngineTest.h"
#include "support/TempFolder.h"
#include "support/chart/ChartBuilder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class SongConvertersTest : public EngineTest {
 protected:
  /// A song for the drums, in the folder "packs/pack".
  mkdisc::BuildReport Build(const std::string& chart) {
    constexpr int kSampleRate = 44100;
    mSource.Write("songs/cafe/notes.mid", chart);
    mSource.Write("songs/cafe/cafe.song", R"((record (name "Café") (artist "Nobody")
        (rank (duvi 5) (drum 5))) (chart "notes.mid")
        (tracks (backing "hush.wav") (drum "hush.wav") (vocals "hum.wav")))");
    std::vector<int16_t> samples(kSampleRate);
    WriteWav(mSource.PathOf("songs/cafe/hush.wav"), kSampleRate, samples);
    for (int i = 0; i < kSampleRate; ++i) samples[i] = i % 100 < 50 ? 1000 : -1000;
    WriteWav(mSource.PathOf("songs/cafe/hum.wav"), kSampleRate, samples);
    mkdisc::Toolset toolset;
    mkdisc::AddSongConverters(toolset);
    return BuildDisc({mSource.Path(), mPacks.PathOf("pack")}, toolset);
  }

  ChartBuilder mChart;
  ChartTrack& mDrums = mChart.AddTrack("PART DRUMS");
  ChartTrack& mEvents = mChart.AddTrack("EVENTS");
  TempFolder mSource;
  TempFolder mPacks;
};

TEST_F(SongConvertersTest, AChartAndTracksBecomeAPackWhoseTextsAreLatin1) {
  for (const int difficulty : {0, 3}) mDrums.Gem(480, {1}, 60, difficulty);
  mEvents.Text(1920, "[end]");
  const mkdisc::BuildReport report = Build(mChart.File());
  ASSERT_THAT(report.errors, testing::IsEmpty());
  EXPECT_THAT(report.remarks, ElementsAre(HasSubstr("PART DRUMS has no gems for medium"),
                                          HasSubstr("PART DRUMS has no gems for hard")));

  EXPECT_EQ(mPacks.Read("pack/songs/cafe/cafe.mid"), mChart.File());
  const DataArrayPtr file = Data(mPacks.Read("pack/songs/cafe/songs.dta"));
  const DataArray* record = file->FindArray("cafe");
  EXPECT_EQ(record->Find<String>("name"), "Caf\xE9");
  EXPECT_EQ(record->FindArray("preview")->Int(1), 0) << "The song lasts a second";
  EXPECT_THAT(record->FindArray("lacks", "drum")->Nodes(1), ElementsAre("medium", "hard"));
  const DataArrayPtr tracks = record->FindArray("song")->Find<DataArrayPtr>("tracks");
  EXPECT_EQ(tracks->Find<DataArrayPtr>("drum")->Int(0), 1);
  EXPECT_GT(mPacks.Read("pack/songs/cafe/cafe.pan").size(), 1000) << "to judge spoken words by";
}

TEST_F(SongConvertersTest, ASlipThatTheChartRepeatsIsRemarkedOnOnce) {
  for (const int difficulty : {0, 1, 2, 3}) mDrums.Gem(480, {1}, 60, difficulty);
  for (const int tick : {960, 1440}) mDrums.Text(tick, "[mix 4 drums0]");
  mDrums.Gem(600, {1}, 400).Gem(700, {2}).Gem(1100, {3}, 200).Gem(1200, {3});
  mEvents.Text(1920, "[end]");
  EXPECT_THAT(
      Build(mChart.File()).remarks,
      ElementsAre(HasSubstr("no difficulty at 1:3:000, and 1 more such"),
                  HasSubstr("held gem is lost behind a later one at 1:2:120"),
                  HasSubstr("held note is lost under the same one at 1:3:240"), testing::_));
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

TEST_F(SongConvertersTest, AChartThatCannotBePlayedIsRefused) {
  EXPECT_THAT(Build("chart").errors, ElementsAre(HasSubstr("sound MIDI file: not a MIDI file")));
  EXPECT_THAT(Build(mChart.File()).errors, ElementsAre(HasSubstr("lacks the text [end]")));
  mEvents.Text(9600, "[end]").Text(1920, "[coda]");
  EXPECT_THAT(Build(mChart.File()).errors,
              ElementsAre(HasSubstr("no notes on a track PART DRUMS")));
  mDrums.Gem(480, {1}).Fill(1920, 1920).Gem(3840, {1});
  EXPECT_THAT(Build(mChart.File()).errors, ElementsAre(HasSubstr("reaches the last gem")));
  mDrums.Gem(3870, {1});
  EXPECT_THAT(Build(mChart.File()).errors, testing::IsEmpty());
}

}  // namespace
