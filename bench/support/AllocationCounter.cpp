#include "AllocationCounter.h"

#include <cstdlib>
#include <new>

namespace {
thread_local uint64_t sAllocations = 0;
}

// Only the benchmark programs replace these; the game and the tests leave them alone.
[[gnu::noinline]] void* operator new(std::size_t size) {
  ++sAllocations;
  void* block = std::malloc(size ? size : 1);
  if (!block) std::abort();
  return block;
}

[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }

AllocationCounter::AllocationCounter(benchmark::State& state)
    : mState(state), mCountAtStart(sAllocations) {}

AllocationCounter::~AllocationCounter() {
  const auto count = static_cast<double>(sAllocations - mCountAtStart);
  mState.counters["allocs"] = benchmark::Counter(count, benchmark::Counter::kAvgIterations);
}
