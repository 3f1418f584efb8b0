#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <span>

namespace platform {

/// A bounded queue from one thread to one other. Neither side waits or allocates.
template <class T, size_t kCapacity>
class SpscQueue {
 public:
  /// Pushes as many as fit and answers how many. The consumer sees them all at once.
  size_t Push(std::span<const T> items) {
    const uint64_t first = mPushed.load(std::memory_order_relaxed);
    const size_t room = kCapacity - (first - mPopped.load(std::memory_order_acquire));
    const size_t count = items.size() < room ? items.size() : room;
    for (size_t i = 0; i < count; ++i) mItems[(first + i) % kCapacity] = items[i];
    mPushed.store(first + count, std::memory_order_release);
    return count;
  }

  /// Visits all that is queued and answers how many items have ever been taken.
  template <class Visitor>
  uint64_t Drain(Visitor visit) {
    const uint64_t end = mPushed.load(std::memory_order_acquire);
    for (uint64_t i = mPopped.load(std::memory_order_relaxed); i < end; ++i) {
      visit(mItems[i % kCapacity]);
    }
    mPopped.store(end, std::memory_order_release);
    return end;
  }

 private:
  std::array<T, kCapacity> mItems{};
  std::atomic<uint64_t> mPushed = 0;
  std::atomic<uint64_t> mPopped = 0;
};

/// Hands the newest version of a value from one thread to one other, whole. Neither side waits.
template <class T>
class TripleBuffer {
 public:
  /// The writer's copy. It holds an old version, so all of it must be filled in before Publish.
  T& Draft() { return mVersions[mDraft]; }
  void Publish() { mDraft = mSpare.exchange(mDraft | kFresh, std::memory_order_acq_rel) & ~kFresh; }

  /// Valid until the reader's next call.
  const T& Latest() {
    if (mSpare.load(std::memory_order_relaxed) & kFresh) {
      mLatest = mSpare.exchange(mLatest, std::memory_order_acq_rel) & ~kFresh;
    }
    return mVersions[mLatest];
  }

 private:
  static constexpr unsigned kFresh = 4;

  std::array<T, 3> mVersions{};
  unsigned mDraft = 0;
  unsigned mLatest = 1;
  std::atomic<unsigned> mSpare = 2;
};

}  // namespace platform
