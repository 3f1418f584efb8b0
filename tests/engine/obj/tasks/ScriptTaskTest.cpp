#include "engine/obj/ObjectDir.h"
#include "engine/obj/ScriptTask.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/data/DataRestricted.h"
#include "support/EngineTest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class ScriptTaskTest : public EngineTest {
 protected:
  /// Runs a frame at each of the song times, and gives the value of $n after each.
  static std::vector<float> Frames(std::initializer_list<float> times) {
    std::vector<float> values;
    for (const float seconds : times) {
      TheTaskMgr->SetSeconds(seconds, false);
      TheTaskMgr->Poll();
      values.push_back(DataVariable("n").Float());
    }
    return values;
  }
};

}  // namespace

TEST_F(ScriptTaskTest, RunsOnceAfterItsDelayAndThenIsGone) {
  const DataNode task =
      Script("{script_task (units beats) (delay 2) (script {+= $n 1} {+= $n 2})}");
  EXPECT_TRUE(task.GetObj());
  EXPECT_THAT(Frames({0.9f, 1, 2}), ElementsAre(0, 3, 3));
  EXPECT_FALSE(task.GetObj());
}

TEST_F(ScriptTaskTest, RepeatsWithVariablesOfItsOwnUntilFinished) {
  Script(R"({set $count 10}
            {script_task (repeat TRUE) (preserve $count)
               (script {set $n {+= $count 1}} {if {>= $task_time 2} {$task finish}})}
            {set $count 50})");
  EXPECT_THAT(Frames({1, 2, 3}), ElementsAre(11, 12, 12));
  EXPECT_EQ(Script("$count").Int(), 50);
}

TEST_F(ScriptTaskTest, KeepsItsObjectAndEndsWithIt) {
  auto owner = std::make_unique<Vtn::Object>();
  owner->SetProperty("step", 5);
  Data("{script_task (repeat TRUE) (script {+= $n [step]})}")->ExecuteScript(0, owner.get());
  EXPECT_THAT(Frames({1}), ElementsAre(5));
  owner.reset();
  EXPECT_THAT(Frames({2}), ElementsAre(5));
}

TEST_F(ScriptTaskTest, ANameReplacesTheEarlierTask) {
  Script(R"({script_task (name hint) (delay 1) (script {+= $n 1})}
            {script_task (name hint) (delay 2) (script {+= $n 10})})");
  EXPECT_TRUE(ObjectDir::sMainDir->FindObject("hint"));
  EXPECT_THAT(Frames({1, 2}), ElementsAre(0, 10));
  EXPECT_FALSE(ObjectDir::sMainDir->FindObject("hint"));
}

TEST_F(ScriptTaskTest, AScriptMayDeleteItsOwnTask) {
  Script(R"({script_task (preserve $x) (script {delete $task} {+= $n 1})}
            {thread_task (script {delete $task} {+= $n 10})})");
  EXPECT_THAT(Frames({1, 2}), ElementsAre(1, 1));
}

TEST_F(ScriptTaskTest, MistakesAreReported) {
  const std::pair<const char*, const char*> cases[] = {
      {"{script_task (delay 1)}", "script"},
      {"{script_task (units bars) (script)}", "units"},
      {"{thread_task (name taskmgr) (script)}", "taskmgr is not a task"}};
  for (const auto& [script, error] : cases) {
    const DataErrorTrap trap;
    Script(script);
    EXPECT_THAT(trap.Error(), HasSubstr(error));
  }
  Frames({1});
  EXPECT_EQ(ObjectDir::sMainDir->FindObject("taskmgr"), TheTaskMgr);
}

TEST_F(ScriptTaskTest, ATaskFromOutsideStaysRestricted) {
  DataRegisterFunc("reach", [](DataArray* call) {
    if (DataMayReachSystem(call)) DataVariable("n") = 1;
    return DataNode();
  });
  DataExecuteScriptRestricted(
      Data("{script_task (script {reach})} {thread_task (script {reach})}"));
  EXPECT_THAT(Frames({1}), ElementsAre(0));
  EXPECT_EQ(mWarnings.Take("restricted"), 2);
}

TEST_F(ScriptTaskTest, ALoopingThreadSleepsWithoutDrift) {
  Script("{thread_task (script {+= $n 1} {$task sleep 1} {$task loop})}");
  EXPECT_THAT(Frames({0, 0.9f, 1.4f, 1.5f, 1.9f, 2, 2.1f}), ElementsAre(1, 1, 1, 2, 2, 2, 3));
}

TEST_F(ScriptTaskTest, AThreadWaitsForItsConditionAndSleepsFromThere) {
  const DataNode task = Script(R"({thread_task (script {set $n 1}
                                                       {$task wait {>= {taskmgr seconds} 5}}
                                                       {set $n 2}
                                                       {$task sleep 1}
                                                       {set $n 3})})");
  EXPECT_THAT(Frames({0, 4, 5, 5.5f, 6}), ElementsAre(1, 1, 2, 2, 3));
  EXPECT_FALSE(task.GetObj());
}

TEST_F(ScriptTaskTest, AThreadThatNeverSleepsLoopsOnceAFrame) {
  Script("{thread_task (script {+= $n 1} {$task loop})}");
  EXPECT_THAT(Frames({0, 0, 9}), ElementsAre(1, 2, 3));
}
