#pragma once

#include <mutex>

/// A lock that the thread holding it may enter again. A member of whatever it guards.
class CriticalSection {
 public:
  void Enter() { mMutex.lock(); }
  void Exit() { mMutex.unlock(); }

 private:
  std::recursive_mutex mMutex;
};

/// Holds a critical section until the end of the scope.
class ScopedLock {
 public:
  explicit ScopedLock(CriticalSection& section) : mSection(section) { mSection.Enter(); }
  ~ScopedLock() { mSection.Exit(); }
  ScopedLock(const ScopedLock&) = delete;
  ScopedLock& operator=(const ScopedLock&) = delete;

 private:
  CriticalSection& mSection;
};
