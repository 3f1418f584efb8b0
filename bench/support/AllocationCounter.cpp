#include "AllocationCounter.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

namespace {

thread_local uint64_t sAllocations = 0;
std::atomic<bool> sWeighing = false;
std::atomic<int64_t> sHeldBytes = 0;
std::atomic<int64_t> sPeakBytes = 0;

void WeighIn(void* block) {
  const int64_t held = sHeldBytes += malloc_usable_size(block);
  int64_t peak = sPeakBytes;
  while (held > peak && !sPeakBytes.compare_exchange_weak(peak, held)) continue;
}

void Release(void* block) {
  if (sWeighing) sHeldBytes -= malloc_usable_size(block);
  std::free(block);
}

}  // namespace

// Only the benchmark programs replace these; the game and the tests leave them alone.
[[gnu::noinline]] void* operator new(std::size_t size) {
  ++sAllocations;
  void* block = std::malloc(size ? size : 1);
  if (!block) std::abort();
  if (sWeighing) WeighIn(block);
  return block;
}

[[gnu::noinline]] void operator delete(void* block) noexcept { Release(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { Release(block); }

AllocationCounter::AllocationCounter(benchmark::State& state)
    : mState(state), mCountAtStart(sAllocations) {}

AllocationCounter::~AllocationCounter() {
  const auto count = static_cast<double>(sAllocations - mCountAtStart);
  mState.counters["allocs"] = benchmark::Counter(count, benchmark::Counter::kAvgIterations);
}

HeapMeter::HeapMeter() {
  sHeldBytes = sPeakBytes = 0;
  sWeighing = true;
}

HeapMeter::~HeapMeter() { sWeighing = false; }

double HeapMeter::PeakMegabytes() const { return static_cast<double>(sPeakBytes) / 1e6; }
