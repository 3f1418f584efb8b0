#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "middleware/base/RootObject.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// A flag that any thread may set to wake the waiter of its EventHandler, which owns it.
class Event : public RootObject {
 public:
  void Set() { mSignaled = true; }
  void Reset() { mSignaled = false; }

 private:
  friend class EventHandler;
  std::atomic<bool> mSignaled = false;
};

/// A set of events that one thread waits on.
class EventHandler {
 public:
  Event* CreateEventObject();
  void DeleteEventObject(Event* event);

  /// The event that was set, now reset; or null, with SystemError::kTimeout.
  Event* WaitForEvent(uint32_t timeoutMs);

 private:
  Event* TakeSignaledEvent();

  CriticalSection mLock;
  std::vector<std::unique_ptr<Event>> mEvents;
  /// Where a scan starts. It moves, so that no event is always favoured.
  size_t mRotation = 0;
};

}  // namespace Dideze
