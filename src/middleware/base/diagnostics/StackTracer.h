#pragma once

#include <array>

#include "middleware/base/String.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// The last things that the middleware did, kept for a look after a crash. Safe on any thread.
class StackTracer {
 public:
  using Activities = std::array<String, 40>;

  static StackTracer* Instance();

  /// Overwrites the oldest record.
  void AddActivity(const String& text);
  Activities GetActivities() const;

 private:
  CriticalSection mLock;
  Activities mActivities;
  size_t mNext = 0;
};

}  // namespace Dideze
