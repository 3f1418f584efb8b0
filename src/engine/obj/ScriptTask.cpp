#include "engine/obj/ScriptTask.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFunc.h"

namespace {

TaskUnits ReadUnits(const DataArray* call) {
  static const Symbol kNames[kNumTaskUnits] = {"seconds", "beats", "ui_seconds",
                                               "tutorial_seconds"};
  const DataNode given = call->FindOr<DataNode>("units", kTaskSeconds);
  for (int units = 0; units < kNumTaskUnits; ++units) {
    if (given == DataNode(units) || given == DataNode(kNames[units])) return TaskUnits{units};
  }
  ScriptError(call, "unknown task units");
  return kTaskSeconds;
}

void NameTask(Task& task, const DataArray* call) {
  const auto name = call->FindOr<String>("name", "");
  if (name.empty()) return;
  ObjectDir* dir = DataDir();
  if (Vtn::Object* holder = dir->FindObject(name)) {
    auto* earlier = dynamic_cast<Task*>(holder);
    if (!earlier) return ScriptError(call, "%s is not a task", name);
    earlier->Finish();
    earlier->SetName("", nullptr);
  }
  task.SetName(name, dir);
}

DataNode StartTask(std::unique_ptr<Task> task, const DataArray* call) {
  const TaskUnits units = ReadUnits(call);
  const float delay = call->FindOr("delay", 0.0f);
  NameTask(*task, call);
  return TheTaskMgr->Start(std::move(task), units, delay);
}

DataNode StartScriptTask(DataArray* call) {
  const bool once = !call->FindOr("repeat", false);
  return StartTask(std::make_unique<ScriptTask>(call->FindArray("script"), once,
                                                call->FindArray("preserve", false)),
                   call);
}

DataNode StartThreadTask(DataArray* call) {
  return StartTask(
      std::make_unique<ThreadTask>(call->FindArray("script"), call->FindArray("preserve", false)),
      call);
}

}  // namespace

void RegisterTaskFuncs() {
  DataRegisterFuncs({{"script_task", StartScriptTask}, {"thread_task", StartThreadTask}});
}

void UnregisterTaskFuncs() {
  DataUnregisterFunc("script_task");
  DataUnregisterFunc("thread_task");
}

ScriptTask::ScriptTask(DataArray* script, bool once, DataArray* variables)
    : mScript(script), mOnce(once), mThis(this, DataThis()), mHadThis(mThis) {
  for (int i = 1; variables && i < variables->Size(); ++i) {
    DataNode& global = variables->Var(i);
    mVariables.push_back({&global, global});
  }
}

void ScriptTask::Poll(float elapsed) {
  static DataNode& sTask = DataVariable("task");
  static DataNode& sTaskTime = DataVariable("task_time");
  if (!mScript || (mHadThis && !mThis)) return Finish();

  const DataThisScope self(mThis);
  DataVarScope locals;
  for (const Variable& variable : mVariables) locals.Set(*variable.global, variable.value);
  locals.Set(sTask, this);
  locals.Set(sTaskTime, elapsed);

  const ObjPtr<Task> alive(nullptr, this);
  const DataArrayPtr script = mScript;
  Run(script, elapsed);
  if (!alive) return;
  for (Variable& variable : mVariables) variable.value = *variable.global;
  if (mOnce) Finish();
}

void ScriptTask::Run(DataArray* script, float) { script->ExecuteScript(kFirstCommand, mThis); }

DataNode ThreadTask::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ThreadTask> kMessages{
      {"sleep", &ThreadTask::Sleep},
      {"wait", &ThreadTask::Wait},
      {"loop", &ThreadTask::Loop},
  };
  return kMessages.Dispatch<Task>(*this, msg, warn);
}

void ThreadTask::Run(DataArray* script, float elapsed) {
  if (std::exchange(mWaiting, false)) mDue = std::max(mDue, elapsed);
  mYielding = false;

  const ObjPtr<Task> alive(nullptr, this);
  while (!mYielding && !IsFinished() && mDue <= elapsed) {
    if (mNext >= script->Size()) return Finish();
    mCurrent = mNext++;
    script->Evaluate(mCurrent);
    if (!alive) return;
  }
}

void ThreadTask::Sleep(float time) {
  mDue += time;
  mSlept = true;
}

void ThreadTask::Wait(bool condition) {
  if (condition) return;
  mNext = mCurrent;
  mYielding = mWaiting = true;
}

void ThreadTask::Loop() {
  mNext = kFirstCommand;
  mYielding = true;
  // A pass that never slept took a frame, and that time must not count against a later sleep.
  mWaiting = !std::exchange(mSlept, false);
}
