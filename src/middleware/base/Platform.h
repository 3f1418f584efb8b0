#pragma once

#include <cstdint>

namespace Dideze {

/// Sleeping and process-wide random numbers. Safe on any thread. Secrets are drawn from
/// platform/net/SecureRandom.h instead.
class Platform {
 public:
  /// 0 only yields. On a stepped clock the time is stepped instead of slept, so that a blocking
  /// wait runs its course at once.
  static void Sleep(uint32_t milliseconds);

  static void SetRandomNumberSeed(uint32_t seed);
  /// From 0 to bound - 1.
  static uint32_t GetRandomNumber(uint32_t bound);
  /// In [0, bound).
  static float GetRealRandomNumber(float bound);

  /// A place for a debugger's breakpoint, reached when a remote call fails.
  static void Breakpoint();
};

/// Seeds the random numbers and runs the process-wide LocalClock. Owned by the product's start-up.
class UtilitySubsystem {
 public:
  UtilitySubsystem();
  UtilitySubsystem(const UtilitySubsystem&) = delete;
  UtilitySubsystem& operator=(const UtilitySubsystem&) = delete;
  ~UtilitySubsystem();
};

}  // namespace Dideze
