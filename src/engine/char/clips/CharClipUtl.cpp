#include "engine/char/clips/CharClipUtl.h"

#include "engine/char/clips/CharClipSamples.h"
#include "engine/char/skeleton/CharBonesMeshes.h"
#include "engine/rnd/scene/RndDir.h"

void CharClipUtl::SetCharClipSamples(CharClipSamples* clip, int samples, float start, float end) {
  auto* set = clip ? dynamic_cast<RndDir*>(clip->Dir()) : nullptr;
  if (!set) return;
  CharBonesMeshes pose;
  pose.SetName("sampled_bones", set);
  clip->StuffBones(pose);
  clip->ClearSamples(start, end);
  for (int i = 0; i < samples; ++i) {
    const float progress = i == 0 ? 0 : static_cast<float>(i) / static_cast<float>(samples - 1);
    set->SetFrame(Interp(start, end, progress), 1);
    pose.AcquirePose();
    clip->AddSample(pose);
  }
}
