#pragma once

#include "middleware/core/Operation.h"
#include "middleware/core/SystemComponent.h"

namespace Dideze {

class DuplicatedObject;
class Station;

/// Spreads the global objects that are mastered here to every station that is ready for them, and
/// has the session master introduce the stations to each other. Part of its extension.
class GlobalDiscovery : public OperationCallback {
 public:
  static constexpr int32_t kPriority = 500;

  GlobalDiscovery() : OperationCallback(kPriority) {}
  void CallMethod(Operation* operation) override;

 private:
  static void ProcessNewSubscriber(Station& station);
  static void ProcessNewPublisher(DuplicatedObject& object);
  static void ProcessPSPair(DuplicatedObject& object, const Station& station);
  static void BootstrapDiscovery(Station& station);
};

/// Owned by the facade's core group.
class GlobalDiscoveryExtension : public SystemComponent {
 public:
  GlobalDiscoveryExtension() : SystemComponent("GlobalDiscovery extension") {}
  static void Register();
  const char* GetType() const override { return "GlobalDiscoveryExtension"; }

 private:
  bool BeginInitialization() override;

  GlobalDiscovery mDiscovery;
};

}  // namespace Dideze
