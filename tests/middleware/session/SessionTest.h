#pragma once

#include <optional>

#include "middleware/objects/RootDO.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/SessionClock.h"
#include "middleware/session/Station.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {

struct Light : DataSet {
  int32_t level = 0;

  static constexpr std::tuple kFields{&Light::level};
};

/// A host's global class, as plain as can be.
class Lamp : public ReplicatedClass<Lamp> {
 public:
  static void Declare(DOClass& lamp);
  /// Null when this station does not have it.
  static Lamp* Find(DOHandle handle);
  static DOHandle Make(int32_t level, bool survivesStation = false);

  void SetLevel(int32_t level);
  /// Remote: counts the knocks that this station has heard. Whatever number a peer sends, it wraps.
  int32_t Knock(int32_t times) { return knocks = static_cast<int32_t>(int64_t{knocks} + times); }
  /// Remote: answers only at the third attempt.
  int32_t Linger();

  Light light;
  int32_t knocks = 0;

 private:
  static constexpr int32_t kSurvivor = 1 << 20;

  bool ApproveFaultRecovery() override { return mKind.level == kSurvivor; }
  bool ApproveEmigration(uint32_t) override { return mKind.level == kSurvivor; }

  Light mKind;
};

/// The host's well-known lamp.
inline constinit WKHandle g_hdoPorch;

void InitTestClasses();
void CreatePorch();

/// A host of the middleware, on free ports of the loopback.
class SessionTest : public MiddlewareTest {
 public:
  /// What the search for a free port logs on its way.
  static constexpr const char* kPortTaken = "trying to bind UDP port";
  /// The facade of this process.
  static inline std::optional<VuvU> sFacade;

  static void StartFacade();
  static uint16_t ListeningPort();
  static StationURL URLOf(uint16_t port);

 protected:
  SessionTest();
  ~SessionTest() override { sFacade.reset(); }
};

}  // namespace Dideze
