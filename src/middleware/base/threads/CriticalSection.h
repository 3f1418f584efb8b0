#pragma once

#include <atomic>
#include <mutex>

namespace Dideze {

/// The switch under all of the middleware's locks.
struct MutexPrimitive {
  /// While set, nothing is locked: the host has promised to enter on one thread at a time.
  static inline std::atomic<bool> s_bNoOp = false;
};

/// A lock that its holder may take again. It is only ever taken through a ScopedCS.
///
/// The scheduler's system lock comes first. Every other lock guards a single object, and its holder
/// calls nothing that takes the system lock.
class CriticalSection {
 private:
  friend class ScopedCS;
  mutable std::recursive_mutex mMutex;
};

/// Holds a CriticalSection for a scope.
class ScopedCS {
 public:
  [[nodiscard]] explicit ScopedCS(const CriticalSection& section)
      : mLock(section.mMutex, std::defer_lock) {
    if (!MutexPrimitive::s_bNoOp.load(std::memory_order_relaxed)) mLock.lock();
  }
  /// Does not wait for another holder; IsEntered tells the outcome.
  [[nodiscard]] ScopedCS(const CriticalSection& section, std::try_to_lock_t)
      : mLock(section.mMutex, std::try_to_lock) {}

  bool IsEntered() const { return mLock.owns_lock(); }
  /// Leaves the section before the scope ends.
  void EndScope() {
    if (IsEntered()) mLock.unlock();
  }

 private:
  std::unique_lock<std::recursive_mutex> mLock;
};

}  // namespace Dideze
