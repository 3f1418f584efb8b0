#include "engine/obj/TaskMgr.h"

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/ScriptTask.h"

TaskMgr* TheTaskMgr = nullptr;

void TaskMgr::Init() {
  TheTaskMgr = new TaskMgr;
  TheTaskMgr->SetName("taskmgr", ObjectDir::sMainDir);
  RegisterTaskFuncs();
}

void TaskMgr::Terminate() {
  UnregisterTaskFuncs();
  // First, while the destructors of the tasks can still reach the manager.
  TheTaskMgr->ClearTasks();
  delete std::exchange(TheTaskMgr, nullptr);
}

void TaskMgr::Poll() {
  for (TaskTimeline& timeline : mTimelines) timeline.Poll();
}

void TaskMgr::ClearTasks() {
  for (TaskTimeline& timeline : mTimelines) timeline.Clear();
}

void TaskMgr::SetSeconds(float seconds, bool jump) {
  SetSecondsAndBeat(seconds, SecondsToBeat(seconds), jump);
}

void TaskMgr::SetSecondsAndBeat(float seconds, float beat, bool jump) {
  Timeline(kTaskSeconds).SetTime(seconds, jump);
  Timeline(kTaskBeats).SetTime(beat, jump);
}

void TaskMgr::SetUISeconds(float seconds, bool jump) {
  Timeline(kTaskUISeconds).SetTime(seconds, jump);
}

void TaskMgr::SetTutorialSeconds(float seconds, bool jump) {
  Timeline(kTaskTutorialSeconds).SetTime(seconds, jump);
}

DataNode TaskMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TaskMgr> kMessages{
      {"seconds", [](TaskMgr& self) { return self.Seconds(kVideoTime); }},
      {"audio_seconds", [](TaskMgr& self) { return self.Seconds(kAudioTime); }},
      {"beat", &TaskMgr::Beat},
      {"ui_seconds", &TaskMgr::UISeconds},
      {"tutorial_seconds", &TaskMgr::TutorialSeconds},
      {"delta_seconds", &TaskMgr::DeltaSeconds},
      {"delta_beat", &TaskMgr::DeltaBeat},
      {"delta_ui_seconds", &TaskMgr::DeltaUISeconds},
      {"measure", [](TaskMgr& self) { return self.mSongPos.measure; }},
      {"total_tick", [](TaskMgr& self) { return self.mSongPos.totalTick; }},
      {"beat_to_seconds", [](TaskMgr&, float beat) { return BeatToSeconds(beat); }},
      {"seconds_to_beat", [](TaskMgr&, float seconds) { return SecondsToBeat(seconds); }},
      {"set_seconds", &TaskMgr::SetSeconds},
      {"clear_tasks", &TaskMgr::ClearTasks},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
