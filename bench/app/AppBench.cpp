// How long a player waits. The clock is stepped, so these are the work alone, without the pauses
// that the menus make on purpose.

#include <benchmark/benchmark.h>

#include <optional>

#include "app/App.h"
#include "engine/system/Debug.h"
#include "engine/ui/UIManager.h"
#include "platform/machine/Clock.h"
#include "support/TempFolder.h"
#include "support/play/BotBand.h"

namespace {

constexpr int kIterations = 5;

SystemOptions Offscreen(const TempFolder& userFolder) {
  platform::Clock::SetStepped(true);
  return {
      .arguments = {"--offscreen", "--fast"}, .userFolder = userFolder.Path(), .useDevices = false};
}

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

}  // namespace
