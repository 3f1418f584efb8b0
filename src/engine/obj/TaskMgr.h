#pragma once

#include <array>
#include <memory>

#include "engine/math/SongPos.h"
#include "engine/obj/Task.h"
#include "engine/obj/TaskTimeline.h"

/// Keeps the game's four clocks and runs tasks by them; scripts know it as "taskmgr". It reads no
/// time itself: the interface and the game set the clocks, once in a frame. Setting one with `jump`
/// moves it without any time passing, for its tasks or for those who ask how long the frame was.
class TaskMgr : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("TaskMgr")

  enum TimeReference : int {
    kAudioTime = 0,  ///< The song clock less the audio/video offset.
    kVideoTime = 1,  ///< The song clock as it was set.
  };

  /// Makes TheTaskMgr, in the main directory, and registers the functions of ScriptTask.h.
  static void Init();
  static void Terminate();

  /// Runs the tasks that are due. A clock that was not set since the last call has a delta of 0.
  void Poll();

  /// Takes the task, to start it `delay` units from now, and returns it.
  template <class T>
  T* Start(std::unique_ptr<T> task, TaskUnits units, float delay) {
    T* started = task.get();
    Timeline(units).Start(std::move(task), delay);
    return started;
  }
  void ClearTasks();

  float Time(TaskUnits units) const { return Timeline(units).Time(); }
  float Seconds(TimeReference reference) const {
    return Time(kTaskSeconds) - (reference == kAudioTime ? mAVOffset : 0);
  }
  float VideoSeconds() const { return Seconds(kVideoTime); }
  float Beat() const { return Time(kTaskBeats); }
  float UISeconds() const { return Time(kTaskUISeconds); }
  float TutorialSeconds() const { return Time(kTaskTutorialSeconds); }

  /// How far a clock moved in this frame; negative when it was set back.
  float DeltaTime(TaskUnits units) const { return Timeline(units).Delta(); }
  float DeltaSeconds() const { return DeltaTime(kTaskSeconds); }
  float DeltaBeat() const { return DeltaTime(kTaskBeats); }
  float DeltaUISeconds() const { return DeltaTime(kTaskUISeconds); }
  /// For measuring how long something has run: jumps do not change it.
  double Elapsed(TaskUnits units) const { return Timeline(units).Elapsed(); }
  /// For whoever asks later in this frame. The clock and its tasks are unaffected.
  void SetDeltaTime(TaskUnits units, float delta) { Timeline(units).SetDelta(delta); }

  /// Also sets the beat, by the global tempo and beat maps.
  void SetSeconds(float seconds, bool jump);
  void SetSecondsAndBeat(float seconds, float beat, bool jump);
  void SetUISeconds(float seconds, bool jump);
  void SetTutorialSeconds(float seconds, bool jump);
  /// Restarts the song clocks at a time; each task keeps what it has left to wait.
  void ResetTaskTime(float seconds) { SetSeconds(seconds, true); }

  void SetAVOffset(float seconds) { mAVOffset = seconds; }

  const SongPos& GetSongPos() const { return mSongPos; }
  void SetSongPos(const SongPos& pos) { mSongPos = pos; }

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  /// Units come from scene records and scripts too; an unknown number stands for song seconds.
  static int IndexOf(TaskUnits units) { return units >= 0 && units < kNumTaskUnits ? units : 0; }
  TaskTimeline& Timeline(TaskUnits units) { return mTimelines[IndexOf(units)]; }
  const TaskTimeline& Timeline(TaskUnits units) const { return mTimelines[IndexOf(units)]; }

  std::array<TaskTimeline, kNumTaskUnits> mTimelines;
  float mAVOffset = 0;  ///< Seconds by which the song clock is ahead of the audio.
  SongPos mSongPos;
};

extern TaskMgr* TheTaskMgr;
