#include <gtest/gtest.h>

#include "platform/machine/Clock.h"

using platform::Clock;

TEST(Clock, MovesOnlyByStepsWhileSteppedAndNeverGoesBack) {
  Clock::SetStepped(true);
  const int64_t start = Clock::Nanos();
  Clock::Step(60 * Clock::kNanosPerSecond);
  EXPECT_EQ(Clock::Nanos(), start + 60 * Clock::kNanosPerSecond);

  Clock::SetStepped(false);
  EXPECT_GE(Clock::Nanos(), start + 60 * Clock::kNanosPerSecond);
}
