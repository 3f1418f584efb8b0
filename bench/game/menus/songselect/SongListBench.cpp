#include <benchmark/benchmark.h>

#include "app/App.h"
#include "engine/math/Rand.h"
#include "engine/system/data/DataFile.h"
#include "game/band/songs/SongMgr.h"
#include "game/menus/songselect/SongOfferProvider.h"

namespace {

/// Songs in no order, ten to an artist and five to an album.
void FillCatalogue(int songs) {
  Rand rand(1);
  String records;
  for (int song = 0; song < songs; ++song) {
    const int album = rand.Int(0, songs / 5);
    const int title = rand.Int();
    records += MakeString(R"(
      (song_%d (name "Song %d") (artist "Act %d") (album_name "Album %d") (master TRUE) (format 2)
        (bank "sfx/song_bank.vesk") (anim_tempo 32) (song_scroll_speed 2300)
        (rank (duvi 100) (guitar 100) (bass 100) (drum 100) (vocals 100))
        (song (name "songs/none") (midi_file "songs/none.mid") (tracks ()))))",
                          song, title, album / 2, album);
  }
  TheSongMgr->ContentStarted();
  TheSongMgr->AddSongData(DataReadString(records), ".", kLocationDisc);
  TheSongMgr->ContentDone();
}

/// From the catalogue to the rows, sorted by artist.
void Build(benchmark::State& state, int songs) {
  const App app({.arguments = {"--offscreen", "--fast"}, .useDevices = false});
  FillCatalogue(songs);
  TheSongOfferProvider->SetSort("by_artist");
  for (auto _ : state) TheSongOfferProvider->InitData(nullptr);
  if (TheSongOfferProvider->NumData() < songs) state.SkipWithError("Songs are missing");
  state.SetItemsProcessed(state.iterations() * songs);
}

BENCHMARK_CAPTURE(Build, 100, 100)->Name("SongList/Build100")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Build, 1000, 1000)->Name("SongList/Build1000")->Unit(benchmark::kMillisecond);

}  // namespace
