#include <benchmark/benchmark.h>

#include <chrono>

#include "bench/support/Offscreen.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/system/Debug.h"
#include "game/play/session/GamePanel.h"
#include "platform/machine/Clock.h"
#include "support/play/BotBand.h"

namespace {

/// A minute of the song.
constexpr int kFrames = 60 * App::kFramesPerSecond;

/// Judging and scoring a frame of a full band on expert, without the mixing and the drawing.
void FourPlayerFrame(benchmark::State& state) {
  const TempFolder userFolder;
  App app(Offscreen(userFolder));
  app.SetDrawing(false);
  BotBand band(app, {{kTrackGuitar}, {kTrackBass}, {kTrackDrum}, {kTrackVocals}});
  if (!band.Start("ironweather")) Fatal("The song does not start");
  band.RunToMs(10000);

  for (auto _ : state) {
    platform::Clock::Step(platform::Clock::kNanosPerSecond / App::kFramesPerSecond);
    TheSynth->Poll();
    band.Play();
    const auto start = std::chrono::steady_clock::now();
    JoypadPoll();
    TheGamePanel->Poll();
    state.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
}
BENCHMARK(FourPlayerFrame)
    ->Name("Play/FourPlayerFrame")
    ->UseManualTime()
    ->Iterations(kFrames)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
