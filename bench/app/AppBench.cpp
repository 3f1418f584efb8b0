// How long a player waits. The clock is stepped, so these are the work alone, without the pauses
// that the menus make on purpose.

#include <benchmark/benchmark.h>

#include <optional>

#include "bench/support/AllocationCounter.h"
#include "bench/support/Offscreen.h"
#include "engine/system/Debug.h"
#include "engine/system/Memory.h"
#include "engine/ui/UIManager.h"
#include "game/play/session/GamePanel.h"
#include "support/play/BotBand.h"

namespace {

constexpr int kIterations = 5;

void StartToMenu(benchmark::State& state) {
  const TempFolder userFolder;
  for (auto _ : state) {
    std::optional<App> app(std::in_place, Offscreen(userFolder));
    do {
      app->RunFrame();
    } while (TheUI->InTransition());
    state.PauseTiming();
    app.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(StartToMenu)
    ->Name("App/StartToMenu")
    ->Iterations(kIterations)
    ->Unit(benchmark::kMillisecond);

/// For a band of four, up to the count-in.
void LoadSong(benchmark::State& state) {
  const TempFolder userFolder;
  App app(Offscreen(userFolder));
  app.SetDrawing(false);
  BotBand band(app, {{kTrackGuitar}, {kTrackBass}, {kTrackDrum}, {kTrackVocals}});
  for (auto _ : state) {
    if (!band.Start("ironweather")) Fatal("The song does not start");
    state.PauseTiming();
    band.Leave();
    state.ResumeTiming();
  }
}
BENCHMARK(LoadSong)->Name("App/LoadSong")->Iterations(kIterations)->Unit(benchmark::kMillisecond);

/// What has come from `MemAlloc`, such as the sound samples.
double RawBufferMegabytes() {
  double bytes = 0;
  for (int heap = 0; heap < MemNumHeaps(); ++heap) {
    bytes += MemHeapSize(heap) - MemFreeBlockStats(heap).totalBytes;
  }
  return bytes / 1e6;
}

/// The game's own heap at its fullest, from start-up to the end of a song for four, as "heap_mb".
void SongHeap(benchmark::State& state) {
  constexpr float kMaxSongSeconds = 300;
  // Some frames are drawn, since a picture waits in the heap until its first use.
  constexpr int kFramesPerDrawn = 5 * App::kFramesPerSecond;
  const TempFolder userFolder;
  const HeapMeter meter;
  App app(Offscreen(userFolder));
  BotBand band(app, {{kTrackGuitar}, {kTrackBass}, {kTrackDrum}, {kTrackVocals}});
  const auto isOver = [&app, frame = 0]() mutable {
    app.SetDrawing(frame++ % kFramesPerDrawn == 0);
    return TheGamePanel->IsGameOver();
  };
  for (auto _ : state) {
    if (!band.Start("ironweather") || !band.RunUntil(isOver, kMaxSongSeconds)) {
      Fatal("The song does not play to its end");
    }
  }
  state.counters["heap_mb"] = meter.PeakMegabytes() + RawBufferMegabytes();
}
BENCHMARK(SongHeap)->Name("App/SongHeap")->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
