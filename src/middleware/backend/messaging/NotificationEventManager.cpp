#include "middleware/backend/messaging/NotificationEventManager.h"

#include <algorithm>

namespace Dideze {

NotificationEventManager::NotificationEventManager(const NotificationEventManager* delegate)
    : mDelegate(delegate) {
  SetName("NotificationEventManager");
  DeclareMethod(kProcessNotificationEvent, &NotificationEventManager::ProcessNotificationEvent);
}

bool NotificationEventManager::HasHandler(const NotificationEventHandler* handler) const {
  return std::ranges::find(mHandlers, handler) != mHandlers.end();
}

void NotificationEventManager::RegisterHandler(NotificationEventHandler* handler) {
  if (!HasHandler(handler)) mHandlers.push_back(handler);
}

void NotificationEventManager::Publish(const NotificationEvent& event) const {
  if (mDelegate) return mDelegate->Publish(event);
  // A handler may unregister itself or another.
  for (NotificationEventHandler* handler : std::vector(mHandlers)) {
    if (HasHandler(handler)) handler->ProcessNotificationEvent(event);
  }
}

}  // namespace Dideze
