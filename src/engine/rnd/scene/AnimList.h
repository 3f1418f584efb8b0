#pragma once

#include "engine/rnd/scene/ChildList.h"
#include "engine/rnd/scene/RndAnimatable.h"

/// The animatables of a scene or group, played as one.
class AnimList : public ChildList<RndAnimatable> {
 public:
  void SetFrame(float frame, float blend) const {
    ForEach([=](RndAnimatable& anim) { anim.SetFrame(frame, blend); });
  }
  /// The latest of theirs, and never below 0.
  float EndFrame() const {
    float end = 0;
    ForEach([&](RndAnimatable& anim) { end = std::max(end, anim.EndFrame()); });
    return end;
  }
};
