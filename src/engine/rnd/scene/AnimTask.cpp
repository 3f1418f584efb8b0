#include "engine/rnd/scene/AnimTask.h"

#include <algorithm>
#include <cmath>

#include "engine/rnd/scene/RndUtl.h"

AnimTask* AnimTask::NewestOn(const Vtn::Object* object) {
  AnimTask* newest = nullptr;
  for (const ObjRef* ref : object->Refs()) {
    if (auto* task = dynamic_cast<AnimTask*>(ref->RefOwner())) newest = task;
  }
  return newest;
}

AnimTask::AnimTask(RndAnimatable* anim, float start, float end, float framesPerUnit, bool loop,
                   float blend)
    : mBlendPeriod(std::max(0.0f, blend)),
      mMinFrame(std::min(start, end)),
      mMaxFrame(std::max(start, end)),
      mFirstFrame(start),
      mFrameScale(start < end ? framesPerUnit : -framesPerUnit),
      mLoop(loop) {
  Vtn::Object* target = anim->AnimTarget();
  if (target) mBlendSource = NewestOn(target);
  if (mBlendSource && mBlendPeriod > 0) mBlendSource->mBlendingOut = true;
  mAnim = anim;
  mTarget = target;
  anim->StartAnim();
}

AnimTask::~AnimTask() { delete mBlendSource.Get(); }

void AnimTask::Poll(float elapsed) {
  const float weight = AdvanceBlend(elapsed);
  const float frame = elapsed * mFrameScale + mFirstFrame;
  const bool playedOut = !mLoop && (frame < mMinFrame || frame > mMaxFrame);
  if (!mTarget || (playedOut && !mBlendingOut && mBlendPeriod == 0)) Finish();
  // Last of all, since what the frame sets off may delete this task.
  mAnim->SetFrame(FitToRange(frame), weight);
}

float AnimTask::AdvanceBlend(float elapsed) {
  if (mBlendPeriod == 0 || elapsed >= mBlendPeriod) {
    mBlendPeriod = 0;
    delete mBlendSource.Get();
    return 1;
  }
  if (mBlendSource) return elapsed / mBlendPeriod;
  // Nothing restores the old state in each frame, so each step covers its share of what is left.
  const float last = std::exchange(mLastBlendTime, elapsed);
  return (elapsed - last) / (mBlendPeriod - last);
}

float AnimTask::FitToRange(float frame) const {
  if (!mLoop) return std::clamp(frame, mMinFrame, mMaxFrame);
  const float range = mMaxFrame - mMinFrame;
  if (range == 0) return mMinFrame;
  const float offset = std::fmod(frame - mMinFrame, range);
  return mMinFrame + (offset < 0 ? offset + range : offset);
}

void AnimTask::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (to || !mAnim.Is(from)) return;
  // A source that plays the same object hears of its death too.
  if (mBlendSource && mBlendSource->mAnim.Is(from)) mBlendSource = nullptr;
  delete this;
}

float AnimTask::TimeUntilEnd() const {
  const float frame = mAnim->Frame();
  return (mFrameScale > 0 ? mMaxFrame - frame : frame - mMinFrame) / mAnim->FramesPerUnit();
}
