#include <thread>

#include "middleware/base/SystemError.h"
#include "middleware/core/CallContext.h"
#include "middleware/core/Scheduler.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

class SchedulerTest : public MiddlewareTest {
 protected:
  /// Adds its letter to the history in every execution, then does `then`.
  class Probe : public Job {
   public:
    Probe(std::string& history, char letter) : Job("Probe"), mHistory(history), mLetter(letter) {}

    std::function<void()> then = [] {};

   private:
    void Execute() override {
      mHistory += mLetter;
      then();
    }

    std::string& mHistory;
    char mLetter;
  };

  static Scheduler& TheScheduler() { return *Scheduler::GetInstance(); }
  Ref<Probe> MakeProbe(char letter) { return MakeRef<Probe>(mHistory, letter); }
  Ref<Probe> QueueProbe(char letter, Job::State state = Job::Initial, int32_t delayMs = 0) {
    Ref<Probe> job = MakeProbe(letter);
    state == Job::Waiting ? job->SetToWaiting(delayMs) : job->SetState(state);
    TheScheduler().Queue(job);
    return job;
  }

  std::string mHistory;
};

TEST_F(SchedulerTest, RunsJobsInOrderBetweenTwoRoundsOfSpecialJobs) {
  const Ref<Probe> special = MakeProbe('S');
  TheScheduler().RegisterSpecialDispatchJob(special);
  const Ref<Probe> job = QueueProbe('a');
  QueueProbe('b');
  TheScheduler().Queue(MakeProbe('c'), true);
  TheScheduler().Dispatch(4, Scheduler::kSpecialJobsOnly);
  Dispatch();
  TheScheduler().UnregisterSpecialDispatchJob(special.Get());
  Dispatch();
  EXPECT_EQ(mHistory, "SSScabS");
  EXPECT_EQ(job->GetRefCount() + special->GetRefCount(), 2u);
}

TEST_F(SchedulerTest, StopsAtTheDeadlineButRunsOneJob) {
  for (const char letter : {'a', 'b', 'c', 'd'}) QueueProbe(letter)->then = [] { StepClock(3); };
  TheScheduler().Dispatch(0);
  EXPECT_EQ(mHistory, "a");
  TheScheduler().Dispatch(4);
  EXPECT_EQ(mHistory, "abc");
}

TEST_F(SchedulerTest, AJobThatPollsDoesNotHoldUpASteppedClock) {
  const Ref<Probe> job = QueueProbe('a');
  const Time end = Time::GetTime() + 20;
  job->then = [&] {
    if (Time::GetTime() < end) job->SetToWaiting(0);
  };
  EXPECT_TRUE(job->WaitForCompletion(kInfiniteTimeout));
}

TEST_F(SchedulerTest, WaitingJobsWakeByTimeThenByOrder) {
  QueueProbe('c', Job::Waiting, 20);
  QueueProbe('a', Job::Waiting, 10);
  QueueProbe('b', Job::Waiting, 10)->Resume();
  const Ref<Probe> cancelled = QueueProbe('x', Job::Waiting, 500);
  cancelled->SetToCancel();
  RunFor(9);
  EXPECT_EQ(mHistory, "");
  EXPECT_EQ(cancelled->GetRefCount(), 1u);
  TheScheduler().Dispatch(15, Scheduler::kWaitForJobs);
  EXPECT_EQ(mHistory, "abc");
}

TEST_F(SchedulerTest, APeriodicJobRepeatsUntilItsPeriodIsZero) {
  int runs = 0;
  const auto job = MakeRef<MethodCallJob<PeriodicJob>>("Count", [&] { ++runs; });
  job->SetPeriod(500);
  TheScheduler().Queue(job);
  RunFor(1200);
  EXPECT_EQ(runs, 3);
  job->SetPeriod(0);
  TheScheduler().SetTerminationMode(true);
  Dispatch();
  EXPECT_EQ(runs, 4);
  EXPECT_EQ(job->GetState(), Job::Complete);
}

TEST_F(SchedulerTest, CancelFindsAJobWhereverItIs) {
  for (const Job::State state : {Job::Ready, Job::Suspended, Job::Waiting}) {
    const Ref<Probe> job = QueueProbe('x', state);
    EXPECT_TRUE(TheScheduler().Cancel(job.Get()));
    EXPECT_FALSE(TheScheduler().Cancel(job.Get()));
    EXPECT_EQ(job->GetState(), state);
  }
  const Ref<Probe> running = QueueProbe('a');
  running->then = [&] {
    running->SetToReady();
    EXPECT_TRUE(TheScheduler().Cancel(running.Get()));
  };
  Dispatch();
  EXPECT_EQ(mHistory, "a");
}

TEST_F(SchedulerTest, ANestedDispatchLeavesTheOuterJobIntact) {
  const Ref<Probe> outer = QueueProbe('a');
  const Ref<Probe> inner = QueueProbe('b');
  outer->then = [&] {
    EXPECT_FALSE(inner->WaitForCompletion(1000));
    EXPECT_EQ(SystemError::GetLast(), SystemError::kInvalidWait);
    Dispatch();
    if (outer->GetExecutionCount() == 0) outer->SetToSuspended();
  };
  Dispatch();
  EXPECT_EQ(mHistory, "ab");
  outer->Resume();
  Dispatch();
  EXPECT_EQ(mHistory, "aba");
  EXPECT_EQ(outer->GetRefCount(), 1u);
}

TEST_F(SchedulerTest, WarnsOfALongGapBetweenDispatches) {
  for (const uint32_t gap : {5000, 1000, 1001}) {
    StepClock(gap);
    Dispatch();
  }
  EXPECT_THAT(mLog.Take(), testing::ElementsAre("(Warning) A long delay has been observed between "
                                                "two calls to Scheduler::Dispatch (1001 ms)"));
}

TEST_F(SchedulerTest, TeardownReleasesQueuedJobs) {
  const Ref<Probe> jobs[] = {QueueProbe('a', Job::Suspended), QueueProbe('b', Job::Waiting, 50)};
  ReleaseCore();
  for (const Ref<Probe>& job : jobs) EXPECT_EQ(job->GetRefCount(), 1u);
}

TEST_F(SchedulerTest, SessionsComeAndGoUnderANetworkThread) {
  mLog.Allow("A long delay");
  ReleaseCore();
  const std::jthread network([](const std::stop_token& stop) {
    for (; !stop.stop_requested(); std::this_thread::yield()) Scheduler::SingleThreadDispatch(4);
  });
  int runs = 0;
  for (int session = 0; session < 200; ++session) {
    const Core::Use core;
    // Waiting with the system lock held must not deadlock either.
    std::optional<ScopedCS> lock;
    if (session % 2) lock.emplace(Scheduler::SystemLock());
    CallContext call;
    ASSERT_TRUE(call.InitiateCall());
    for (int i = 0; i < 10; ++i) {
      TheScheduler().Queue(MakeRef<MethodCallJob<>>("Count", [&] {
        if (++runs % 10 == 0) call.SignalSuccess();
      }));
    }
    ASSERT_TRUE(call.Wait());
  }
  EXPECT_EQ(runs, 2000);
}

TEST_F(SchedulerTest, ACoreWithThreadsRunsJobsByItself) {
  mLog.Allow("A long delay");
  ReleaseCore();
  Core::s_bUsesThreads = true;
  AcquireCore();
  EXPECT_TRUE(Scheduler::CurrentThreadCanWaitForJob());
  std::thread::id runner;
  const auto job = MakeRef<MethodCallJob<>>("Who", [&] { runner = std::this_thread::get_id(); });
  TheScheduler().Queue(job);
  EXPECT_TRUE(job->WaitForCompletion(kInfiniteTimeout));
  EXPECT_NE(runner, std::this_thread::get_id());
}

}  // namespace
}  // namespace Dideze
