#pragma once

#include <benchmark/benchmark.h>

#include <cstdint>

/// Counts this thread's calls of `new` while it lives and reports them as the benchmark's counter
/// "allocs", per iteration. Create it just before the timed loop.
class AllocationCounter {
 public:
  explicit AllocationCounter(benchmark::State& state);
  ~AllocationCounter();

 private:
  benchmark::State& mState;
  uint64_t mCountAtStart = 0;
};

/// Weighs what all threads take with `new` while it lives. That leaves out the buffers of a
/// software renderer, which come from `malloc`. There can be one at a time.
class HeapMeter {
 public:
  HeapMeter();
  ~HeapMeter();

  /// The most that has been held at once.
  double PeakMegabytes() const;
};
