#include <benchmark/benchmark.h>

#include <chrono>

#include "bench/support/Offscreen.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/Debug.h"
#include "game/track/panel/TrackPanel.h"
#include "support/play/BotBand.h"

namespace {

constexpr int kFrames = 10 * App::kFramesPerSecond;

/// Polling and drawing the tracks of a full band on expert, from that second of a song on.
void FourPlayerFrame(benchmark::State& state) {
  const TempFolder userFolder;
  App app(TinyOffscreen(userFolder));
  app.SetDrawing(false);
  BotBand band(app, {{kTrackGuitar}, {kTrackBass}, {kTrackDrum}, {kTrackVocals}});
  if (!band.Start("ironweather")) Fatal("The song does not start");
  band.RunToMs(1000.0f * state.range());

  using Stopwatch = std::chrono::steady_clock;
  std::chrono::duration<double, std::micro> polling{};
  for (auto _ : state) {
    band.RunFrame();
    TheRnd->BeginDrawing();
    TheRnd->EndWorld();
    const auto start = Stopwatch::now();
    GetTrackPanel()->Poll();
    polling += Stopwatch::now() - start;
    GetTrackPanel()->Draw();
    state.SetIterationTime(std::chrono::duration<double>(Stopwatch::now() - start).count());
    TheRnd->EndDrawing();
  }
  state.counters["poll_us"] = polling.count() / kFrames;
}
BENCHMARK(FourPlayerFrame)
    ->Name("Track/FourPlayerFrame")
    ->Arg(20)
    ->Arg(100)
    ->UseManualTime()
    ->Iterations(kFrames)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
