#include "middleware/base/threads/EventHandler.h"

#include "middleware/base/Platform.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/Time.h"

namespace Dideze {

Event* EventHandler::CreateEventObject() {
  ScopedCS lock(mLock);
  return mEvents.emplace_back(std::make_unique<Event>()).get();
}

void EventHandler::DeleteEventObject(Event* event) {
  ScopedCS lock(mLock);
  std::erase_if(mEvents, [event](const auto& owned) { return owned.get() == event; });
}

Event* EventHandler::WaitForEvent(uint32_t timeoutMs) {
  const Time deadline = Time::ConvertTimeoutToDeadline(timeoutMs);
  for (;; Platform::Sleep(1)) {
    if (Event* event = TakeSignaledEvent()) return event;
    if (Time::ConvertDeadlineToTimeout(deadline) == 0) break;
  }
  SystemError::SignalError(SystemError::kTimeout);
  return nullptr;
}

Event* EventHandler::TakeSignaledEvent() {
  ScopedCS lock(mLock);
  for (size_t i = 0; i < mEvents.size(); ++i) {
    Event* event = mEvents[(mRotation + i) % mEvents.size()].get();
    if (event->mSignaled.exchange(false)) return event;
  }
  ++mRotation;
  return nullptr;
}

}  // namespace Dideze
