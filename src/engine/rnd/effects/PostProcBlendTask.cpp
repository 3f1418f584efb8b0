#include "engine/rnd/effects/PostProcBlendTask.h"

#include <algorithm>

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataFunc.h"

namespace {

DataNode StartBlend(DataArray* call) {
  auto* destination = call->Obj<RndPostProc>(1);
  auto* end = call->Obj<RndPostProc>(2);
  if (!destination || !end) {
    Warn("%s:%d: pp_blend_task needs two PostProc objects", call->File(), call->Line());
    return nullptr;
  }
  auto task = std::make_unique<PostProcBlendTask>(destination, end, call->Float(3));
  const TaskUnits units{call->Int(4)};
  return TheTaskMgr->Start(std::move(task), units, call->Float(5));
}

}  // namespace

void PostProcBlendTask::Init() { DataRegisterFunc("pp_blend_task", &StartBlend); }

PostProcBlendTask::PostProcBlendTask(RndPostProc* destination, RndPostProc* end, float duration)
    : mDuration(duration),
      mStart(New<RndPostProc>()),
      mDestination(this, destination),
      mEnd(this, end) {
  if (RndPostProc::Current()) mStart->Copy(RndPostProc::Current(), kCopyDeep);
  destination->Select();
  if (!IsFinished()) destination->TakeMaps(*end);
}

PostProcBlendTask::~PostProcBlendTask() = default;

void PostProcBlendTask::Poll(float elapsed) {
  const float t = mDuration == 0 ? 1 : std::clamp(elapsed / mDuration, 0.0f, 1.0f);
  mDestination->Interpolate(*mStart, *mEnd, t);
  if (t >= 1) Finish();
}
