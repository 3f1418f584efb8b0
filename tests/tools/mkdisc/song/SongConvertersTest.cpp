#include "engine/synth/stream/WaveFile.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/song/SongConverters.h"
#include "support/EngineTest.h"
#include "support/TempFolder.h"

namespace {

using SongConvertersTest = EngineTest;

TEST_F(SongConvertersTest, AChartAndTracksBecomeAPackWhoseTextsAreLatin1) {
  constexpr int kSampleRate = 44100;
  TempFolder source, packs;
  source.Write("songs/cafe/notes.mid", "chart");
  source.Write("songs/cafe/cafe.song", R"((record (name "Café") (artist "Nobody"))
      (chart "notes.mid") (tracks (backing "hush.wav") (drum "hush.wav")))");
  WriteWav(source.PathOf("songs/cafe/hush.wav"), kSampleRate, std::vector<int16_t>(kSampleRate));
  mkdisc::Toolset toolset;
  mkdisc::AddSongConverters(toolset);
  ASSERT_THAT(BuildDisc({source.Path(), packs.PathOf("pack")}, toolset).errors, testing::IsEmpty());

  EXPECT_EQ(packs.Read("pack/songs/cafe/cafe.mid"), "chart");
  const DataArrayPtr file = Data(packs.Read("pack/songs/cafe/songs.dta"));
  const DataArray* record = file->FindArray("cafe");
  EXPECT_EQ(record->Find<String>("name"), "Caf\xE9");
  const DataArrayPtr tracks = record->FindArray("song")->Find<DataArrayPtr>("tracks");
  EXPECT_EQ(tracks->Find<DataArrayPtr>("drum")->Int(0), 1);
}

}  // namespace
