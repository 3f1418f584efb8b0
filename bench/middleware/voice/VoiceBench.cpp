#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "bench/support/AllocationCounter.h"
#include "middleware/voice/GSMCodec.h"

namespace Dideze {
namespace {

/// One frame of the game's codec, 20 ms of a vowel-like sound, there and back.
void EncodeDecode(benchmark::State& state) {
  const GSMCodec codec(20);
  const auto encoder = codec.CreateEncoderState();
  const auto decoder = codec.CreateDecoderState();
  std::vector<int16_t> spoken(codec.GetNbSamplesPerFrame());
  for (size_t i = 0; i < spoken.size(); ++i) {
    const float phase = 0.157f * static_cast<float>(i);
    spoken[i] = static_cast<int16_t>(6000 * std::sin(phase) + 3000 * std::sin(4 * phase));
  }
  std::vector<uint8_t> frame(codec.GetNbBytesPerEncodedFrame());
  std::vector<int16_t> heard(spoken.size());

  AllocationCounter allocations(state);
  for (auto _ : state) {
    codec.Encode(*encoder, spoken, frame);
    codec.Decode(*decoder, frame, heard);
    benchmark::DoNotOptimize(heard.data());
  }
}
BENCHMARK(EncodeDecode)->Name("Voice/EncodeDecode");

}  // namespace
}  // namespace Dideze
