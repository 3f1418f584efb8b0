#pragma once

// Tasks that run script. Scripts start them with two functions, which answer the task:
//
//   {script_task (units ui_seconds) (delay 2) (name hint) (preserve $player)
//      (script {$this show_hint $player})}
//
//   {thread_task (units beats)
//      (script {$this flash} {$task sleep 1} {$task wait {$this is_ready}} {$task loop})}
//
// Only the script is required. The other entries are:
//
//   units     seconds (the default), beats, ui_seconds or tutorial_seconds, or its number
//   delay     before the first run, in those units
//   name      enters the task in the script's directory, and ends an earlier task of that name
//   preserve  variables of which the task keeps a copy of its own, from run to run
//   repeat    if true, a script_task runs in every frame until it is sent "finish"
//
// While it runs, $this is what it was when the task was made, $task is the task and $task_time is
// the time since its start. A task ends when its $this is deleted.

#include <vector>

#include "engine/obj/Task.h"

/// Runs its commands once, or in every frame.
class ScriptTask : public Task {
 public:
  OBJ_CLASS_NAME("ScriptTask")

  /// `script` is (script command ...), and `variables` is (preserve $variable ...) or null.
  ScriptTask(DataArray* script, bool once, DataArray* variables);

  void Poll(float elapsed) final;

 protected:
  static constexpr int kFirstCommand = 1;

  /// Called with the variables in place. Any command may delete the task.
  virtual void Run(DataArray* script, float elapsed);

 private:
  struct Variable {
    DataNode* global = nullptr;
    DataNode value;
  };

  DataArrayPtr mScript;
  bool mOnce = true;
  std::vector<Variable> mVariables;
  ObjPtr<Vtn::Object> mThis;
  bool mHadThis = false;
};

/// Runs its commands in order, pausing where they tell it to. A pause begins when the script's
/// top-level command that asked for it returns:
///
///   {$task sleep time}      goes on after that time
///   {$task wait condition}  while the condition is false, runs that command again in each frame
///   {$task loop}            starts over in the next frame
///   {$task finish}          ends the task, as reaching the end of the script does
class ThreadTask : public ScriptTask {
 public:
  OBJ_CLASS_NAME("ThreadTask")

  ThreadTask(DataArray* script, DataArray* variables) : ScriptTask(script, false, variables) {}

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  void Run(DataArray* script, float elapsed) override;
  void Sleep(float time);
  void Wait(bool condition);
  void Loop();

  int mCurrent = kFirstCommand;
  int mNext = kFirstCommand;
  bool mYielding = false;  ///< No more commands in this frame.
  bool mWaiting = false;   ///< Paused for an unknown time: sleeps count from when it goes on.
  bool mSlept = false;     ///< In this pass through the script.
  /// When the next command is due. Sleeps add to this rather than to the time of the frame, so a
  /// series of them keeps to the beat.
  float mDue = 0;
};

void RegisterTaskFuncs();
void UnregisterTaskFuncs();
