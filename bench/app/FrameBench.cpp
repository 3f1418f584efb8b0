// What a whole frame of a song costs: polled, drawn, and finished by the renderer.

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>
#include <limits>

#include "bench/support/Offscreen.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/system/Debug.h"
#include "support/EngineTest.h"
#include "support/play/BotBand.h"

namespace {

constexpr int kPieces = 10;
constexpr int kFramesPerPiece = 48;
/// Long enough for the camera to cut.
constexpr float kSecondsBetweenPieces = 9;
constexpr int kSettlingFrames = 12;
constexpr int kRectangles = 20;

template <class Function>
double SecondsOf(const Function& function) {
  const auto start = std::chrono::steady_clock::now();
  function();
  glFinish();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// For a blended one over the whole screen.
double SecondsOfRectangle() {
  return SecondsOf([] {
           for (int i = 0; i < kRectangles; ++i) {
             TheRnd->DrawRectScreen({0, 0, 1, 1}, {1, 1, 1, 0.5f}, TheRnd->OverlayMat());
           }
         }) /
         kRectangles;
}

void GoToNextPiece(App& app, BotBand& band) {
  app.SetDrawing(false);
  band.RunUntil([] { return false; }, kSecondsBetweenPieces);
  app.SetDrawing(true);
  for (int frame = 0; frame < kSettlingFrames; ++frame) band.RunFrame();
  glFinish();
}

/// Pieces of a song on expert. The counter "rectangles" is the frame's time in full-screen blended
/// rectangles, which says more than the time of a renderer that shares its processor.
void WholeFrame(benchmark::State& state, const char* venue) {
  std::vector<BotBand::Part> parts{{kTrackGuitar}, {kTrackBass}, {kTrackDrum}, {kTrackVocals}};
  parts.resize(state.range(0));
  const TempFolder userFolder;
  SystemOptions options = Offscreen(userFolder);
  options.arguments.insert(options.arguments.end(), {"--seed", "1"});
  App app(options);
  app.SetDrawing(false);
  BotBand band(app, parts);
  EngineTest::Script(MakeString("{gamecfg set_venue %s}", venue));
  if (!band.Start("ironweather")) Fatal("The song does not start");

  const gpu::Device::Totals& totals = TheWiiRnd->Device().GetTotals();
  int frames = 0;
  double seconds = 0;
  double secondsOfRectangle = std::numeric_limits<double>::max();
  uint64_t draws = 0;
  for (auto _ : state) {
    if (frames++ % kFramesPerPiece == 0) {
      GoToNextPiece(app, band);
      secondsOfRectangle = std::min(secondsOfRectangle, SecondsOfRectangle());
    }
    band.Play();
    draws -= totals.draws;
    const double secondsOfFrame = SecondsOf([&app] { app.RunFrame(); });
    draws += totals.draws;
    seconds += secondsOfFrame;
    state.SetIterationTime(secondsOfFrame);
  }
  state.counters["draws"] = static_cast<double>(draws) / frames;
  state.counters["rectangles"] = seconds / frames / secondsOfRectangle;
}

/// The argument is the number of players.
void InVenue(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(1)
      ->Arg(4)
      ->UseManualTime()
      ->Iterations(kPieces * kFramesPerPiece)
      ->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(WholeFrame, club, "small_club_01")->Name("Frame/Whole/Club")->Apply(InVenue);
BENCHMARK_CAPTURE(WholeFrame, beach, "beach_shell_01")->Name("Frame/Whole/Beach")->Apply(InVenue);

}  // namespace
