#include <benchmark/benchmark.h>

#include <array>
#include <cmath>

#include "engine/math/Scalar.h"
#include "game/vocals/analysis/PitchDetector.h"

namespace {

/// What one singer costs in each frame while holding a note.
void PitchFrame(benchmark::State& state) {
  constexpr int kRate = 48000;
  constexpr float kHz = 240;  // Whole periods in a frame, so that it repeats smoothly.
  std::array<int16_t, kRate / 60> frame{};
  for (size_t i = 0; i < frame.size(); ++i) {
    const float angle = kTwoPi * kHz * i / kRate;
    frame[i] = static_cast<int16_t>(6000 * std::sin(angle) + 3000 * std::sin(2 * angle));
  }
  PitchDetector detector(kRate);
  for (auto _ : state) benchmark::DoNotOptimize(detector.AnalyzeBlock(frame));
}

BENCHMARK(PitchFrame)->Name("Vocals/PitchFrame")->Unit(benchmark::kMicrosecond);

}  // namespace
