#pragma once

#include "engine/obj/ObjPtr.h"

class TaskTimeline;

/// The time lines on which tasks run. Scene records and scripts use these numbers.
enum TaskUnits : int {
  kTaskSeconds = 0,  ///< Song time.
  kTaskBeats = 1,
  kTaskUISeconds = 2,  ///< Runs on whether or not a song plays.
  kTaskTutorialSeconds = 3,
};
inline constexpr int kNumTaskUnits = 4;

/// Work that is done later, or a little in each frame. The task manager owns a task once it is
/// started; keep an ObjPtr to it. Deleting it cancels it.
class Task : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Task")

  ~Task() override;

  /// Called in every frame from the start time on, with the time since then in the task's units.
  virtual void Poll(float elapsed) = 0;

  /// Ends the task. Unlike deleting it, this is safe from anything that its Poll calls: it is not
  /// polled again, and the task manager deletes it by the end of its next poll.
  void Finish() { mFinished = true; }
  bool IsFinished() const { return mFinished; }

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  friend class TaskTimeline;

  TaskTimeline* mTimeline = nullptr;  ///< Null until started.
  bool mFinished = false;
};

/// Sends a message once, as the array stands by then. Nothing is sent if the target has died.
class MessageTask : public Task {
 public:
  OBJ_CLASS_NAME("MessageTask")

  MessageTask(Vtn::Object* target, DataArray* msg) : mTarget(this, target), mMessage(msg) {}

  void Poll(float elapsed) override;

 private:
  ObjPtr<Vtn::Object> mTarget;
  DataArrayPtr mMessage;
};
