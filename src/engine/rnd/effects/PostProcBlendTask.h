#pragma once

#include <memory>

#include "engine/obj/Task.h"

class RndPostProc;

/// Moves the screen's look from the current settings to others over a time, by selecting a third
/// set and writing into it. It ends early if either of the two that it was given dies.
class PostProcBlendTask : public Task {
 public:
  /// Registers {pp_blend_task destination end duration units delay}.
  static void Init();

  /// `duration` is in the units that the task is started with.
  PostProcBlendTask(RndPostProc* destination, RndPostProc* end, float duration);
  ~PostProcBlendTask() override;

  void Poll(float elapsed) override;
  void Replace(Vtn::Object*, Vtn::Object*) override { Finish(); }

 private:
  float mDuration = 0;
  std::unique_ptr<RndPostProc> mStart;
  ObjOwnerPtr<RndPostProc> mDestination;
  ObjOwnerPtr<RndPostProc> mEnd;
};
