#pragma once

#include "engine/rnd/scene/RndAnimatable.h"

/// Plays an animatable from one frame to another, taking over from the task that was playing its
/// target. The task manager owns it; it ends with the animation, or when either object dies.
class AnimTask : public Task {
 public:
  OBJ_CLASS_NAME("AnimTask")

  /// The last task to be made of those that play the object or have it as their target, or null.
  static AnimTask* NewestOn(const Vtn::Object* object);

  /// Plays backwards when `start` is after `end`. `blend` is the time that taking over lasts.
  AnimTask(RndAnimatable* anim, float start, float end, float framesPerUnit, bool loop,
           float blend);
  ~AnimTask() override;

  void Poll(float elapsed) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  RndAnimatable* Anim() const { return mAnim; }
  /// The older task that this one takes over from, and deletes once it has; or null.
  AnimTask* BlendSource() const { return mBlendSource; }
  /// In the units of the animatable's own rate.
  float TimeUntilEnd() const;

 private:
  /// Gives the weight of this task's frame.
  float AdvanceBlend(float elapsed);
  float FitToRange(float frame) const;

  ObjOwnerPtr<RndAnimatable> mAnim{this};
  ObjPtr<Vtn::Object> mTarget{this};
  ObjPtr<AnimTask> mBlendSource{this};
  /// A newer task is taking over, so this one holds its last frame until that is done.
  bool mBlendingOut = false;
  float mLastBlendTime = 0;
  float mBlendPeriod = 0;  ///< 0 once the blend is over.
  float mMinFrame = 0;
  float mMaxFrame = 0;
  float mFirstFrame = 0;
  float mFrameScale = 0;  ///< Frames per unit; negative when playing backwards.
  bool mLoop = false;
};
