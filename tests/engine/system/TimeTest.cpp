#include "engine/os/stream/MemStream.h"
#include "engine/system/AutoTimer.h"
#include "engine/system/DateTime.h"
#include "support/EngineTest.h"

namespace {

class TimeTest : public EngineTest {
 protected:
  TimeTest() : EngineTest("(timers (world (budget 4) (drawn TRUE)))") {}
};

TEST_F(TimeTest, OnlyTheOutermostStartAndStopCount) {
  Timer timer;
  timer.Stop();
  timer.Start();
  StepMs(1);
  timer.Start();
  timer.Stop();
  StepMs(2);
  EXPECT_EQ(timer.Ms(), 3);
  timer.Stop();
  StepMs(4);
  EXPECT_EQ(timer.Ms(), 3);

  timer.Restart();
  StepMs(1);
  EXPECT_EQ(timer.LastMs(), 3);
  timer.Restart();
  EXPECT_EQ(timer.LastMs(), 1);
  EXPECT_EQ(timer.WorstMs(), 3);
  timer.Stop();
  EXPECT_FALSE(timer.Running());
}

TEST_F(TimeTest, AVarTimerSeeksAndChangesSpeed) {
  VarTimer timer;
  timer.Start();
  StepMs(10);
  timer.Start();
  timer.SetSpeed(0.5f);
  StepMs(10);
  EXPECT_EQ(timer.Ms(), 15);
  timer.Reset(100);
  StepMs(10);
  timer.Stop();
  StepMs(10);
  EXPECT_EQ(timer.Ms(), 105);
}

TEST_F(TimeTest, ABudgetTimerAddsUpAFrame) {
  for (const char* name : {"world", "unlisted", "world"}) {
    const AutoTimer scope(name);
    StepMs(3);
  }
  AutoTimer::ResetTimers();
  EXPECT_EQ(AutoTimer::GetTimer("world")->LastMs(), 6);
  EXPECT_EQ(AutoTimer::GetTimer("world")->budgetMs, 4);
}

TEST(DateTimeTest, StreamsOrdersAndCodes) {
  const DateTime time(2008, 12, 22, 13, 14, 15);
  MemStream stream;
  stream << time;
  stream.Seek(0);
  EXPECT_TRUE(stream.Get<DateTime>() == time);
  EXPECT_THAT(stream.TakeBytes(), testing::ElementsAre(15, 14, 13, 22, 11, 108));

  EXPECT_EQ(time.ToCode(), 8 * 33177600 + 12 * 2764800 + 22 * 86400 + 13 * 3600 + 14 * 60 + 15);
  setenv("LC_ALL", "C", 1);
  EXPECT_EQ(time.ToDateString(), "12/22/2008");
  EXPECT_TRUE(DateTime() < time && time < DateTime(2009, 1, 1) && time < GetDateAndTime());
}

}  // namespace
