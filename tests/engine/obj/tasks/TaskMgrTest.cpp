#include <functional>

#include "engine/obj/Message.h"
#include "engine/obj/TaskMgr.h"
#include "support/EngineTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Action = std::function<void(Task& task, float elapsed)>;

class ActionTask : public Task {
 public:
  explicit ActionTask(Action action) : mAction(std::move(action)) {}

  void Poll(float elapsed) override {
    const Action action = mAction;  // It may delete the task.
    action(*this, elapsed);
  }

 private:
  Action mAction;
};

class TaskMgrTest : public EngineTest {
 protected:
  static ObjPtr<Task> Start(float delay, Action action, TaskUnits units = kTaskSeconds) {
    return {nullptr,
            TheTaskMgr->Start(std::make_unique<ActionTask>(std::move(action)), units, delay)};
  }

  static void RunTo(float seconds, bool jump = false) {
    TheTaskMgr->SetSeconds(seconds, jump);
    TheTaskMgr->Poll();
  }

  Action LogElapsed() {
    return [this](Task&, float elapsed) { mLog.push_back(elapsed); };
  }

  Action LogOnce(float mark) {
    return [this, mark](Task& task, float) {
      mLog.push_back(mark);
      task.Finish();
    };
  }

  std::vector<float> mLog;
};

}  // namespace

TEST_F(TaskMgrTest, ATaskIsPolledFromItsStartWithTheTimeSince) {
  RunTo(10);
  Start(2, LogElapsed());
  for (const float seconds : {11.0f, 12.0f, 12.5f}) RunTo(seconds);
  EXPECT_THAT(mLog, ElementsAre(0, 0.5f));
}

TEST_F(TaskMgrTest, TasksRunByStartTimeAndThenInTheOrderStarted) {
  const ObjPtr<Task> last = Start(2, LogOnce(3));
  Start(1, LogOnce(1));
  Start(1, LogOnce(2));
  RunTo(5);
  EXPECT_THAT(mLog, ElementsAre(1, 2, 3));
  EXPECT_FALSE(last);
}

TEST_F(TaskMgrTest, EachTimeLineRunsItsOwnTasks) {
  for (const TaskUnits units : {kTaskSeconds, kTaskBeats, kTaskUISeconds, kTaskTutorialSeconds}) {
    Start(1, LogOnce(static_cast<float>(units)), units);
  }
  RunTo(0.5f);
  TheTaskMgr->SetTutorialSeconds(1, false);
  TheTaskMgr->Poll();
  TheTaskMgr->SetUISeconds(1, false);
  TheTaskMgr->Poll();
  EXPECT_THAT(mLog, ElementsAre(1, 3, 2));
}

TEST_F(TaskMgrTest, NoTimePassesInAJump) {
  Start(1, LogElapsed());
  RunTo(1000, true);
  EXPECT_EQ(TheTaskMgr->DeltaSeconds(), 0);
  RunTo(1001.5f);
  TheTaskMgr->ResetTaskTime(0);
  RunTo(1);
  EXPECT_THAT(mLog, ElementsAre(0.5f, 1.5f));
}

TEST_F(TaskMgrTest, ClocksTellTheirTimeAndHowFarTheyMoved) {
  TheTaskMgr->SetAVOffset(0.25f);
  RunTo(3);
  RunTo(2);
  EXPECT_EQ(TheTaskMgr->Seconds(TaskMgr::kVideoTime), 2);
  EXPECT_EQ(TheTaskMgr->Seconds(TaskMgr::kAudioTime), 1.75f);
  EXPECT_EQ(Script("{taskmgr beat}").Float(), 4);
  EXPECT_EQ(TheTaskMgr->DeltaBeat(), -2);

  TheTaskMgr->SetDeltaTime(kTaskSeconds, 7);
  EXPECT_EQ(TheTaskMgr->DeltaSeconds(), 7);
  EXPECT_EQ(TheTaskMgr->Time(kTaskSeconds), 2);
  TheTaskMgr->Poll();
  EXPECT_EQ(TheTaskMgr->DeltaSeconds(), 0);
}

TEST_F(TaskMgrTest, ATaskMayDeleteItselfOrOthersAndStartMore) {
  ObjPtr<Task> victim;
  Start(0, [&](Task& task, float) {
    delete victim.Get();
    Start(0, LogOnce(2));
    delete &task;
  });
  victim = Start(0, LogOnce(1));
  RunTo(1);
  EXPECT_THAT(mLog, IsEmpty());
  RunTo(1);
  EXPECT_THAT(mLog, ElementsAre(2));
}

TEST_F(TaskMgrTest, ClearingFromInsideATaskSparesItUntilItReturns) {
  const ObjPtr<Task> clearer = Start(0, [&](Task&, float) {
    TheTaskMgr->ClearTasks();
    EXPECT_TRUE(clearer);
  });
  Start(0, LogOnce(1));
  const ObjPtr<Task> pending = Start(9, LogOnce(2), kTaskUISeconds);
  RunTo(1);
  EXPECT_THAT(mLog, IsEmpty());
  EXPECT_FALSE(clearer);
  EXPECT_FALSE(pending);
}

TEST_F(TaskMgrTest, AMessageGoesOutOnceAsItStandsAndOnlyToALivingTarget) {
  Vtn::Object target;
  auto doomed = std::make_unique<Vtn::Object>();
  const Message message("set", Symbol("score"), 1);
  TheTaskMgr->Start(std::make_unique<MessageTask>(&target, message), kTaskSeconds, 1);
  TheTaskMgr->Start(std::make_unique<MessageTask>(doomed.get(), message), kTaskSeconds, 1);
  message[1] = 2;
  doomed.reset();
  RunTo(1);
  message[1] = 3;
  RunTo(2);
  EXPECT_EQ(target.Property("score").Int(), 2);
}
