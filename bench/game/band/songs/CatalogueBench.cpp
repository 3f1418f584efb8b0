#include <benchmark/benchmark.h>

#include "engine/os/System.h"
#include "engine/system/data/DataFile.h"
#include "game/band/songs/SongMgr.h"

namespace {

/// From the text of a "songs.dta" to a ranked catalogue.
void Catalogue(benchmark::State& state, int songs) {
  SystemInit({.configFile = "",
              .configText = "(song_groupings (rank ((duvi a)) ((duvi b)) ((duvi c))))",
              .useDevices = false});
  ContentMgr::Init();
  SongMgr::Init();
  String text;
  for (int i = 0; i < songs; ++i) {
    text += MakeString(R"((song%d (name "Title") (artist "Band") (format 2) (anim_tempo 32)
        (song_scroll_speed 2000) (bank "a.vesk") (rank (duvi %d) (guitar %d) (drum 1))
        (song (name "songs/a/a") (midi_file "songs/a/a.mid") (tracks ((drum 0) (guitar 1))))))",
                       i, i * 37 % 400, i * 91 % 400);
  }
  for (auto _ : state) {
    TheSongMgr->ContentStarted();
    TheSongMgr->AddSongData(DataReadString(text), ".", kLocationDisc);
    TheSongMgr->ContentDone();
  }
  SongMgr::Terminate();
  ContentMgr::Terminate();
  SystemTerminate();
}
BENCHMARK_CAPTURE(Catalogue, , 100)->Name("Songs/Catalogue100")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Catalogue, , 1000)->Name("Songs/Catalogue1000")->Unit(benchmark::kMillisecond);

}  // namespace
