#pragma once

#include <vector>

#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// News from the back end, whose meaning is left to the handlers.
struct NotificationEvent {
  uint32_t first = 0;
  uint32_t second = 0;
  uint32_t third = 0;
  uint32_t fourth = 0;
  String text;
  static constexpr std::tuple kFields{&NotificationEvent::first, &NotificationEvent::second,
                                      &NotificationEvent::third, &NotificationEvent::fourth,
                                      &NotificationEvent::text};
};

class NotificationEventHandler : public VirtualRootObject {
 public:
  /// Called under the system lock.
  virtual void ProcessNotificationEvent(const NotificationEvent& event) = 0;
};

/// Takes the events that the back end pushes, and passes each to its delegate or else to its
/// handlers. Owned by the login; used under the system lock.
class NotificationEventManager : public ServiceProtocol<ServerProtocol, 14> {
 public:
  enum Method : uint32_t { kProcessNotificationEvent = 1 };

  /// The delegate is lent.
  explicit NotificationEventManager(const NotificationEventManager* delegate = nullptr);

  /// Handlers are lent, and told in the order of their registration.
  void RegisterHandler(NotificationEventHandler* handler);
  void UnregisterHandler(NotificationEventHandler* handler) { std::erase(mHandlers, handler); }

  /// The copy has this manager as its delegate.
  Ref<Protocol> Clone() const override { return MakeRef<NotificationEventManager>(this); }
  void ProcessNotificationEvent(const NotificationEvent& event) { Publish(event); }

 private:
  bool HasHandler(const NotificationEventHandler* handler) const;
  void Publish(const NotificationEvent& event) const;

  std::vector<NotificationEventHandler*> mHandlers;
  const NotificationEventManager* mDelegate;
};

}  // namespace Dideze
