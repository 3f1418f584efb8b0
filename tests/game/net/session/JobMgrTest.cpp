#include <gmock/gmock.h>

#include "game/net/session/JobMgr.h"

namespace {

class JobMgrTest : public testing::Test {
 protected:
  /// Finishes at once. Its name goes into the log with + as it starts, . as it completes and - as
  /// it is cancelled.
  struct LoggedJob : Job {
    LoggedJob(std::string& log, char name, std::function<void()> then)
        : log(log), name(name), then(std::move(then)) {}
    void Start() override { log += {name, '+'}; }
    bool IsFinished() override { return true; }
    void Cancel(Vtn::Object*) override { log += {name, '-'}; }
    void OnCompletion(Vtn::Object*) override {
      then();
      log += {name, '.'};
    }

    std::string& log;
    char name;
    std::function<void()> then;
  };

  int Queue(
      char name, std::function<void()> then = [] {}) {
    return mJobs.QueueJob(std::make_unique<LoggedJob>(mLog, name, std::move(then)));
  }

  std::string mLog;
  JobMgr mJobs{nullptr};
};

TEST_F(JobMgrTest, RunsOneJobAtATimeAndStartsAFollowUpAfterItsCause) {
  Queue('a');
  Queue('b', [this] { Queue('c'); });
  mJobs.Poll();
  EXPECT_EQ(mLog, "a+a.b+");
  mJobs.Poll();
  EXPECT_EQ(mLog, "a+a.b+b.c+");
}

TEST_F(JobMgrTest, CancellingStartsTheNextOnlyInPlaceOfTheRunningOne) {
  const int a = Queue('a');
  const int b = Queue('b');
  Queue('c');
  Queue('d');
  mJobs.CancelJob(b);
  mJobs.CancelJob(b);
  mJobs.CancelJob(a);
  EXPECT_FALSE(mJobs.HasJob(a));
  mJobs.CancelAllJobs();
  EXPECT_EQ(mLog, "a+b-a-c+c-d-");
}

}  // namespace
