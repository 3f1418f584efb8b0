#include <latch>
#include <random>
#include <sstream>

#include "middleware/base/RandomNumberGenerator.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/threads/EventHandler.h"
#include "middleware/base/threads/ObjectThread.h"
#include "middleware/base/threads/SpinTest.h"
#include "middleware/base/threads/ThreadVariable.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using PlatformTest = MiddlewareTest;

TEST(MemoryTest, ABlockGoesBackToTheHeapThatItCameFrom) {
  static int sHostBlocks = 0;
  auto before = MakeRef<Buffer>();
  MemoryManager::SetMemoryFunctions([](size_t size) { return ++sHostBlocks, std::malloc(size); },
                                    [](void* block) { --sHostBlocks, std::free(block); });
  auto hosted = MakeRef<Buffer>();
  before.Reset();
  MemoryManager::SetMemoryFunctions(nullptr, nullptr);
  EXPECT_EQ(sHostBlocks, 1);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(hosted.Get()) % alignof(std::max_align_t), 0u);
  hosted.Reset();
  EXPECT_EQ(sHostBlocks, 0);
  EXPECT_EQ(DidezeCRTCalloc(SIZE_MAX / 2, 4), nullptr);
}

TEST(MemoryTest, TheLastReferenceDestroysAnObjectOnce) {
  static int sDestroyed = 0;
  struct Counted : RefCountedObject {
    ~Counted() override {
      const Ref<Counted> self = this;
      ++sDestroyed;
    }
  };
  Ref<Counted> first = MakeRef<Counted>();
  Ref<RefCountedObject> second = first;
  EXPECT_EQ(first->GetRefCount(), 2u);
  first.Reset();
  EXPECT_EQ(sDestroyed, 0);
  second.Reset();
  EXPECT_EQ(sDestroyed, 1);
}

TEST(RandomTest, IsTheMersenneTwisterSeededByPowersOf69069) {
  std::stringstream state;
  for (uint32_t i = 0, word = 4357; i < 624; ++i, word *= 69069) state << word << ' ';
  state << 624;
  std::mt19937 reference;
  state >> reference;

  RandomNumberGenerator generator;
  generator.SetRandomNumberSeed(4357);
  for (int i = 0; i < 2000; ++i) {
    ASSERT_EQ(generator.GetRandomNumber(1'000'003), reference() % 1'000'003);
  }
}

TEST_F(PlatformTest, ThreadsKeepTheirOwnValuesAndErrors) {
  ThreadVariable<int> variable(7);
  variable = 1;
  SystemError::SignalError(SystemError::kAccessDenied);
  ObjectThread thread("Other", [&] {
    EXPECT_STREQ(GetThreadName(), "Other");
    EXPECT_EQ(std::exchange(variable.GetRef(), 2), 7);
    EXPECT_EQ(SystemError::GetLast(), 0u);
  });
  EXPECT_TRUE(thread.Launch() && thread.Wait(kInfiniteTimeout));
  EXPECT_EQ(variable.GetRef(), 1);
  ThreadVariableList::ClearValue();
  EXPECT_EQ(variable.GetRef(), 7);
}

TEST_F(PlatformTest, AThreadOutlastsATimedWaitAndCannotBeLaunchedTwice) {
  std::latch finish(1);
  ObjectThread thread("Slow", [&] { finish.wait(); });
  EXPECT_TRUE(thread.Launch());
  EXPECT_FALSE(thread.Launch());
  EXPECT_FALSE(thread.Wait(250));
  EXPECT_EQ(SystemError::GetLast(), SystemError::kTimeout);
  finish.count_down();
  EXPECT_TRUE(thread.Wait(kInfiniteTimeout));
  EXPECT_TRUE(thread.Launch());
}

TEST_F(PlatformTest, AnEventWakesOneWait) {
  EventHandler handler;
  handler.CreateEventObject();
  Event* event = handler.CreateEventObject();
  event->Set();
  EXPECT_EQ(handler.WaitForEvent(0), event);
  EXPECT_EQ(handler.WaitForEvent(20), nullptr);
  EXPECT_EQ(SystemError::GetLast(), SystemError::kTimeout);
}

TEST_F(PlatformTest, ALateSpinComplainsOrGivesUp) {
  SpinTest spin(10, 15);
  EXPECT_TRUE(spin.SpinOnce("ready"));
  EXPECT_EQ(spin.GetRemainingTime(), 5u);
  EXPECT_TRUE(spin.SpinOnce("ready"));
  EXPECT_THAT(mLog.Take(), testing::ElementsAre(testing::StartsWith(
                               "(Fatal) Timeout occured waiting to satisfy ready, at <")));
  spin.LeaveOnTimeout();
  EXPECT_FALSE(spin.SpinOnce("ready"));
}

}  // namespace
}  // namespace Dideze
