// How a lighting preset turns a frame into its targets' values.

#include <algorithm>
#include <deque>
#include <limits>

#include "engine/char/skeleton/Character.h"
#include "engine/obj/Message.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/world/lighting/LightPreset.h"

namespace {

/// A weight below this changes nothing.
constexpr float kLeastWeight = std::numeric_limits<float>::epsilon();

struct ManualEvent {
  int step = 0;
  float beat = 0;  ///< When the move is to be complete.
};

std::deque<ManualEvent>& ManualEvents() {
  static std::deque<ManualEvent> sManualEvents;
  return sManualEvents;
}

}  // namespace

void LightPreset::QueueStep(Step step) {
  ManualEvents().push_back({step, TheTaskMgr->Beat() + kLeadBeats});
}

void LightPreset::ResetEvents() { ManualEvents().clear(); }

void LightPreset::CacheFrames() {
  mEndFrame = 0;
  for (Keyframe& keyframe : mKeyframes) {
    keyframe.frame = mEndFrame;
    mEndFrame += keyframe.duration + keyframe.fadeOut;
  }
  if (!HasKeyframe(mStepping.index)) mStepping.index = 0;
  if (!HasKeyframe(mStepping.previous)) mStepping.previous = Position::kNone;
  mShown.reset();
}

LightPreset::Position LightPreset::GetKey(float frame) const {
  if (!(frame > 0 && mEndFrame > 0)) return {};
  if (mSettings.looping) frame = std::fmod(frame, mEndFrame);

  const auto after = std::partition_point(mKeyframes.begin() + 1, mKeyframes.end(),
                                          [&](const Keyframe& key) { return key.frame <= frame; });
  const Keyframe& reached = *(after - 1);
  const int index = static_cast<int>(&reached - mKeyframes.data());
  const float fadeStart = reached.frame + reached.duration;
  const bool leadsOn = after != mKeyframes.end() || mSettings.looping;
  if (!leadsOn || frame <= fadeStart || reached.fadeOut <= 0) return {.next = index};
  return {index, (index + 1) % NumKeyframes(), (frame - fadeStart) / reached.fadeOut};
}

void LightPreset::StartAnim() {
  mStepping = {.startBeat = TheTaskMgr->Beat()};
  mShown.reset();
  if (mBacklightEvent) mBacklightEvent->Trigger();
  for (const Animator& animator : mAnimators) {
    if (!animator.character) continue;
    const Animator::Layer& base = animator.base;
    const Animator::Layer& add = animator.add;
    animator.character->Handle(Message("play_anim", base.anim, base.amplitude, base.speed,
                                       base.phase, add.anim, add.amplitude, add.speed, add.phase),
                               true);
  }
  if (mTrigger) mTrigger->Trigger();
}

void LightPreset::SetFrameEx(float frame, float weight, bool onlyIfChanged) {
  RndAnimatable::SetFrame(frame, weight);
  if (mKeyframes.empty()) return;

  if (mSettings.manual) TakeDueStep();
  const Position position = mSettings.manual ? ManualPosition() : GetKey(frame);
  const bool changed = !mShown || mShown->next != position.next || mShown->t != position.t;
  if (changed) {
    ApplyState(position.next);
    if (position.prev != Position::kNone)
      AnimateState(position.prev, position.next, 1 - position.t);
    mShown = position;
  }
  if (changed || !onlyIfChanged) Animate(weight);
  Handle(Message("on_set_frame"), false);
}

/// A step is taken early by the fade of the keyframe that it leaves, so as to end on its beat.
void LightPreset::TakeDueStep() {
  std::deque<ManualEvent>& events = ManualEvents();
  while (!events.empty() && events.front().beat <= mStepping.startBeat) events.pop_front();
  if (events.empty()) return;

  const ManualEvent event = events.front();
  const float now = TheTaskMgr->Beat();
  if (event.beat - mKeyframes[mStepping.index].fadeOut / kFramesPerBeat > now) return;
  events.pop_front();
  AdvanceManual(static_cast<Step>(event.step));
  mStepping.blendLength = std::max(event.beat - now, 0.0f) * kFramesPerBeat;
}

void LightPreset::AdvanceManual(Step step) {
  if (step == kStepFirst && mStepping.index == 0) return;
  const int index = step == kStepFirst ? 0 : mStepping.index + step;
  mStepping.blendStart = Frame();
  mStepping.previous = mStepping.index;
  mStepping.index =
      mSettings.looping ? Mod(index, NumKeyframes()) : std::clamp(index, 0, NumKeyframes() - 1);
}

LightPreset::Position LightPreset::ManualPosition() const {
  if (mStepping.previous == Position::kNone) return {.next = mStepping.index};
  const float elapsed = Frame() - mStepping.blendStart;
  const float length = mStepping.blendLength;
  const float t = elapsed >= length ? 1 : elapsed > 0 ? elapsed / length : 0;
  return {mStepping.previous, mStepping.index, t};
}

void LightPreset::ApplyState(int keyframe) {
  ForEachTrackList([&](auto& tracks) {
    for (auto& track : tracks) track.state = track.keys[keyframe];
  });
}

void LightPreset::AnimateState(int prev, int next, float x) {
  if (x < kLeastWeight || (next == 0 && !mSettings.looping)) return;
  // Only an entry that differs from the one before it in the sequence blends, wherever a manual
  // step has come from.
  const int before = Mod(next - 1, NumKeyframes());
  ForEachTrackList([&](auto& tracks) {
    for (auto& track : tracks) {
      if (track.keys[next] == track.keys[before]) continue;
      if constexpr (std::is_same_v<decltype(track.state), SpotlightEntry>) {
        track.state.Animate(*track.target, track.keys[prev], x);
      } else {
        track.state.Animate(track.keys[prev], x);
      }
    }
  });
}

void LightPreset::Animate(float weight) {
  if (weight < kLeastWeight) return;
  const PresetOverlay overlay{weight, mHue};
  for (auto& track : mSpotlights) AnimateSpotFromPreset(*track.target, track.state, overlay);
  for (auto& track : mEnvironments) AnimateEnvFromPreset(*track.target, track.state, overlay);
  for (auto& track : mLights) AnimateLightFromPreset(*track.target, track.state, overlay);
  for (auto& track : mDrawers) AnimateSpotlightDrawerFromPreset(*track.target, track.state, weight);
}
