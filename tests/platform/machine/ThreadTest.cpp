#include <gtest/gtest.h>

#include <atomic>

#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"

using namespace platform;

TEST(Thread, IsWokenFromItsRestAndJoinedWhenDestroyed) {
  constexpr int64_t kHour = 3600 * Clock::kNanosPerSecond;
  std::atomic<int> wakings = 0;
  bool wasMain = true;
  {
    Thread thread("a name that is too long for the system", [&](Thread& self) {
      while (self.Rest(kHour)) {
        ++wakings;
        wakings.notify_one();
      }
      wasMain = IsMainThread();
    });
    thread.Wake();
    wakings.wait(0);
    EXPECT_FALSE(thread.IsFinished());
  }
  EXPECT_EQ(wakings, 1);
  EXPECT_FALSE(wasMain);
  EXPECT_TRUE(IsMainThread());
}
