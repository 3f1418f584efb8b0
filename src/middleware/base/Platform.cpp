#include "middleware/base/Platform.h"

#include <random>
#include <thread>

#include "middleware/base/Clocks.h"
#include "middleware/base/RandomNumberGenerator.h"
#include "middleware/base/threads/CriticalSection.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"

namespace Dideze {
namespace {

constinit CriticalSection sGeneratorLock;

RandomNumberGenerator& Generator() {
  static RandomNumberGenerator sGenerator;
  return sGenerator;
}

}  // namespace

void Platform::Sleep(uint32_t milliseconds) {
  using platform::Clock;
  if (milliseconds > 0) platform::SleepUntil(Clock::Nanos() + milliseconds * Clock::kNanosPerMilli);
  std::this_thread::yield();
}

void Platform::SetRandomNumberSeed(uint32_t seed) {
  ScopedCS lock(sGeneratorLock);
  Generator().SetRandomNumberSeed(seed);
}

uint32_t Platform::GetRandomNumber(uint32_t bound) {
  ScopedCS lock(sGeneratorLock);
  return Generator().GetRandomNumber(bound);
}

float Platform::GetRealRandomNumber(float bound) {
  ScopedCS lock(sGeneratorLock);
  return Generator().GetRealRandomNumber(bound);
}

void Platform::Breakpoint() {}

UtilitySubsystem::UtilitySubsystem() {
  // The clock starts with the process, so it would give two machines the same session ids. A run on
  // a stepped clock is meant to repeat, and keeps the numbers that it has.
  if (!platform::Clock::IsStepped()) Platform::SetRandomNumberSeed(std::random_device()() | 1);
  LocalClock::Instance();
}

UtilitySubsystem::~UtilitySubsystem() { LocalClock::DeleteInstance(); }

}  // namespace Dideze
