#include "middleware/base/Clocks.h"
#include "middleware/base/DateTime.h"
#include "middleware/base/LogicalClock.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/TimedSignal.h"
#include "middleware/base/diagnostics/BandwidthCounter.h"
#include "middleware/base/diagnostics/PerfCounter.h"
#include "middleware/base/diagnostics/ProfilingUnit.h"
#include "middleware/base/diagnostics/WaterMark.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using TimeTest = MiddlewareTest;

TEST_F(TimeTest, TimeoutsAndDeadlinesConvertBothWays) {
  EXPECT_EQ(Time::ConvertTimeoutToDeadline(kInfiniteTimeout), Time());
  EXPECT_EQ(Time::ConvertDeadlineToTimeout(Time()), kInfiniteTimeout);
  const Time deadline = Time::ConvertTimeoutToDeadline(100);
  StepClock(60);
  EXPECT_EQ(Time::ConvertDeadlineToTimeout(deadline), 40u);
  StepClock(60);
  EXPECT_EQ(Time::ConvertDeadlineToTimeout(deadline), 0u);
  EXPECT_EQ(deadline - Time::GetTime(), -20);
}

TEST_F(TimeTest, ScalingTruncates) {
  const std::pair<float, uint64_t> cases[] = {{0, 0},      {1, 1001},   {2, 2002}, {1.25f, 1251},
                                              {0.5f, 500}, {0.4f, 401}, {-1, 0}};
  for (const auto& [factor, millis] : cases) EXPECT_EQ(Time(1001).Scale(factor).Millis(), millis);
}

TEST_F(TimeTest, AChronoMeasuresOnlyWhileItRuns) {
  Chrono chrono;
  EXPECT_EQ(chrono.Stop(), Chrono::kNotRunning);
  EXPECT_EQ(SystemError::GetLast(), SystemError::kInvalidOperation);
  EXPECT_TRUE(chrono.Start());
  StepClock(30);
  EXPECT_FALSE(chrono.Start());
  EXPECT_EQ(chrono.Stop(), 30u);
  StepClock(30);
  EXPECT_EQ(chrono.Elapsed(), 30u);
}

TEST_F(TimeTest, SignalsStayOnFireOnceOrPulse) {
  const std::pair<TimedSignal::Signal, std::string> cases[] = {{TimedSignal::None, "....."},
                                                               {TimedSignal::On, ".XXXX"},
                                                               {TimedSignal::Once, ".X..."},
                                                               {TimedSignal::Pulse, ".X.X."}};
  for (const auto& [kind, expected] : cases) {
    TimedSignal signal;
    signal.SetSignal(100, kind);
    std::string polls;
    while (polls.size() < expected.size()) {
      StepClock(50);
      polls += signal.IsSignaled() ? 'X' : '.';
    }
    EXPECT_EQ(polls, expected);
  }
}

TEST(DateTimeTest, PacksItsFieldsAndRefusesImpossibleDates) {
  const DateTime date(2008, 5, 1, 12, 30, 15);
  EXPECT_EQ(date.GetValue(), 2008ull << 26 | 5 << 22 | 1 << 17 | 12 << 12 | 30 << 6 | 15);
  EXPECT_EQ(DateTime(date.GetYear(), date.GetMonth(), date.GetDay(), date.GetHour(),
                     date.GetMinute(), date.GetSecond()),
            date);
  EXPECT_EQ(DateTime(1899, 12, 31, 0, 0, 0).GetValue() >> 40, 1u);
  EXPECT_EQ(DateTime(2008, 13, 1, 0, 0, 0), DateTime::Never);
  EXPECT_EQ(DateTime(2008, 2, 0, 0, 0, 0), DateTime::Never);
  EXPECT_EQ(DateTime(10000, 1, 1, 0, 0, 0), DateTime::Never);
  EXPECT_GT(DateTime::GetSystemTime(), date);
}

TEST(LogicalClockTest, ComparesByTheShorterWayRound) {
  using Sequence = LogicalClockTmpl<uint16_t>;
  using Version = LogicalClockTmpl<uint8_t>;
  EXPECT_EQ(Sequence(1) - Sequence(65535), 2);
  EXPECT_EQ(Sequence(32768) - Sequence(0), -32768);
  EXPECT_EQ(Sequence(0) - Sequence(32768), 32768);
  EXPECT_GT(Version(255) + 1, Version(255));
  EXPECT_GT(Version(127), Version(0));
  EXPECT_LT(Version(128), Version(0));
}

TEST(CounterTest, APerfCounterSlidesItsOneSecondWindow) {
  PerfCounter counter("Test", Time(0));
  counter.Inc(5, Time(50));
  counter.Inc(3, Time(120));
  EXPECT_EQ(counter.Read(Time(550)).lastSecond, 8u);
  EXPECT_EQ(counter.Read(Time(550)).maximum, 0u);
  const PerfCounter::Reading reading = counter.Read(Time(1050));
  EXPECT_EQ(reading.total, 8u);
  EXPECT_EQ(reading.lastSecond, 3u);
  EXPECT_EQ(reading.minimum, 3u);
  EXPECT_EQ(counter.Read(Time(5000)).lastSecond, 0u);
}

TEST(CounterTest, MarksAndCountersKeepExtremesAndAreListedWhileTheyLive) {
  WaterMark mark("Test");
  mark.Inc(5);
  mark.Dec(3);
  EXPECT_EQ(mark.GetHigh(), 5u);
  mark.Reset();
  mark.SetCurrent(1);
  EXPECT_EQ(std::pair(mark.GetLow(), mark.GetHigh()), std::pair(1u, 2u));

  BandwidthCounterMap("Gone")[1];
  BandwidthCounterMap map("Calls");
  map[3].incoming += 100;
  const BandwidthCounter& counter = map[3].incoming += 40;
  EXPECT_EQ(std::tuple(counter.GetTotal(), counter.GetMin(), counter.GetMax()),
            std::tuple(140u, 40u, 100u));
  std::vector<std::string> names;
  Registration<BandwidthCounter>::ForEach(
      [&](const BandwidthCounter& listed) { names.push_back(listed.GetName().Str()); });
  EXPECT_THAT(names, testing::ElementsAre("Calls 3/Incoming", "Calls 3/Outgoing"));
}

TEST_F(TimeTest, AProfilingUnitReportsItsScopes) {
  ProfilingUnit unit("Test");
  for (const uint32_t millis : {10, 40}) {
    const ProfilingUnit::Scope scope(unit);
    StepClock(millis);
  }
  StepClock(50);
  unit.Log();
  EXPECT_THAT(mLog.Take(),
              testing::IsSupersetOf({"(Info) \tTotal Time :      50000 usec (50.00 percent)",
                                     "(Info) \tMin Time   :      10000 usec",
                                     "(Info) \tAvg Time   :      25000 usec"}));
}

}  // namespace
}  // namespace Dideze
