// What a whole frame of a song costs: polled, drawn, and finished by the renderer.

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <thread>

#include "bench/support/Offscreen.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/system/Debug.h"
#include "game/play/session/GamePanel.h"
#include "platform/machine/Clock.h"
#include "support/EngineTest.h"
#include "support/play/BotBand.h"

using platform::Clock;

namespace {

constexpr int kPieces = 10;
constexpr int kFramesPerPiece = 48;
/// Long enough for the camera to cut.
constexpr float kSecondsBetweenPieces = 9;
constexpr int kSettlingFrames = 12;
constexpr int kRectangles = 20;
constexpr std::chrono::milliseconds kLongestRun{16};
constexpr std::chrono::microseconds kClockStep{100};
constexpr int kFramesBetweenRectangles = 600;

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

/// While it lives, the stepped clock runs as far as a frame's end: the venue goes by it when it
/// spreads its drawing over two frames.
class RunningClock {
 public:
  RunningClock() : mThread([](const std::stop_token& stop) { Run(stop); }) {}

 private:
  static void Run(const std::stop_token& stop) {
    using std::chrono::steady_clock;
    const auto start = steady_clock::now();
    const int64_t startNanos = Clock::Nanos();
    while (!stop.stop_requested()) {
      const std::chrono::nanoseconds passed = steady_clock::now() - start;
      if (passed > kLongestRun) return;
      const int64_t behind = startNanos + passed.count() - Clock::Nanos();
      if (behind > 0) Clock::Step(behind);
      std::this_thread::sleep_for(kClockStep);
    }
  }

  std::jthread mThread;
};

/// A band of bots that plays on expert, of which nothing has been drawn yet.
class Concert {
 public:
  Concert(int numPlayers, const char* venue)
      : mApp(Options(mUserFolder)), mBand(UndrawnApp(), Parts(numPlayers)) {
    EngineTest::Script(MakeString("{gamecfg set_venue %s}", venue));
    if (!mBand.Start("ironweather")) Fatal("The song does not start");
    mApp.SetDrawing(true);
  }

  void Skip(float seconds) {
    mApp.SetDrawing(false);
    mBand.RunUntil([] { return false; }, seconds);
    mApp.SetDrawing(true);
    for (int frame = 0; frame < kSettlingFrames; ++frame) mBand.RunFrame();
    glFinish();
  }

  double SecondsOfFrame() {
    mBand.Play();
    const RunningClock clock;
    return SecondsOf([this] { mApp.RunFrame(); });
  }

 private:
  static SystemOptions Options(const TempFolder& userFolder) {
    SystemOptions options = Offscreen(userFolder);
    options.arguments.insert(options.arguments.end(), {"--seed", "1"});
    return options;
  }
  static std::vector<BotBand::Part> Parts(int numPlayers) {
    std::vector<BotBand::Part> parts{{kTrackGuitar}, {kTrackBass}, {kTrackDrum}, {kTrackVocals}};
    parts.resize(numPlayers);
    return parts;
  }
  App& UndrawnApp() {
    mApp.SetDrawing(false);
    TheWiiRnd->SetPreparing(true);
    return mApp;
  }

  const TempFolder mUserFolder;
  App mApp;
  BotBand mBand;
};

/// Pieces of a song. The counter "rectangles" is the frame's time in full-screen blended
/// rectangles, which says more than the time of a renderer that shares its processor.
void WholeFrame(benchmark::State& state, const char* venue) {
  Concert concert(static_cast<int>(state.range(0)), venue);
  const gpu::Device::Totals& totals = TheWiiRnd->Device().GetTotals();
  int frames = 0;
  double seconds = 0;
  double secondsOfRectangle = std::numeric_limits<double>::max();
  uint64_t draws = 0;
  for (auto _ : state) {
    if (frames++ % kFramesPerPiece == 0) {
      concert.Skip(kSecondsBetweenPieces);
      secondsOfRectangle = std::min(secondsOfRectangle, SecondsOfRectangle());
    }
    draws -= totals.draws;
    const double secondsOfFrame = concert.SecondsOfFrame();
    draws += totals.draws;
    seconds += secondsOfFrame;
    state.SetIterationTime(secondsOfFrame);
  }
  state.counters["draws"] = static_cast<double>(draws) / frames;
  state.counters["rectangles"] = seconds / frames / secondsOfRectangle;
}

/// Every picture of a song. The time is that of the slowest hundredth: all others took less.
void WholeSong(benchmark::State& state) {
  for (auto _ : state) {
    Concert concert(4, "small_club_01");
    std::vector<double> frames;
    double secondsOfRectangle = std::numeric_limits<double>::max();
    while (!TheGamePanel->IsGameOver()) {
      if (frames.size() % kFramesBetweenRectangles == 0) {
        secondsOfRectangle = std::min(secondsOfRectangle, SecondsOfRectangle());
      }
      frames.push_back(concert.SecondsOfFrame());
    }
    state.counters["first_ms"] = frames.front() * 1e3;
    const auto slow = frames.end() - std::ssize(frames) / 100;
    std::ranges::nth_element(frames, slow);
    state.SetIterationTime(*slow);
    state.counters["rectangles"] = *slow / secondsOfRectangle;
    state.counters["worst_ms"] = *std::max_element(slow, frames.end()) * 1e3;
  }
}
BENCHMARK(WholeSong)
    ->Name("Frame/Song")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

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
