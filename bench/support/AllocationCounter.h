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
