// How a lighting preset keeps up with its scene, and captures keyframes from it.

#include <algorithm>

#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/world/lighting/LightPreset.h"
#include "engine/world/lighting/SpotlightDrawer.h"

namespace {

template <class Tracks>
auto* FindTrack(Tracks& tracks, const Vtn::Object* target) {
  const auto found =
      std::ranges::find_if(tracks, [&](const auto& track) { return track.target.Is(target); });
  return found == tracks.end() ? nullptr : &*found;
}

/// The new track has what `fill` takes from the target in every keyframe.
template <class Tracks, class Target, class Fill>
void AddTrack(Tracks& tracks, Target* target, int numKeyframes, Fill fill) {
  if (!target || FindTrack(tracks, target)) return;
  auto& track = tracks.emplace_back();
  track.target = target;
  fill(*target, track.state);
  track.keys.assign(numKeyframes, track.state);
}

}  // namespace

void LightPreset::AddSpotlight(Spotlight* spotlight) {
  if (FindTrack(mSpotlights, spotlight)) return;
  auto& track = mSpotlights.emplace_back();
  track.target = spotlight;
  track.keys.resize(NumKeyframes());
}

void LightPreset::AddEnvironment(RndEnviron* env) {
  AddTrack(mEnvironments, env, NumKeyframes(), FillEnvPresetData);
}

void LightPreset::AddLight(RndLight* light) {
  AddTrack(mLights, light, NumKeyframes(), FillLightPresetData);
}

void LightPreset::AddSpotlightDrawer(SpotlightDrawer* drawer) {
  AddTrack(mDrawers, drawer, NumKeyframes(), FillSpotlightDrawerPresetData);
}

void LightPreset::SyncNewSpotlights() {
  for (Spotlight* spotlight : ObjDirItr<Spotlight>(Dir(), true)) AddSpotlight(spotlight);
}

void LightPreset::SyncKeyframeTargets() {
  SyncNewSpotlights();
  for (RndEnviron* env : ObjDirItr<RndEnviron>(Dir(), true)) {
    AddEnvironment(env);
    for (RndLight* light : env->Lights()) AddLight(light);
  }
  for (SpotlightDrawer* drawer : ObjDirItr<SpotlightDrawer>(Dir(), true))
    AddSpotlightDrawer(drawer);
}

void LightPreset::InsertKeyframe(int index) {
  mKeyframes.emplace(mKeyframes.begin() + index);
  ForEachTrackList([&](auto& tracks) {
    for (auto& track : tracks) track.keys.emplace(track.keys.begin() + index);
  });
  SetKeyframe(index);
}

void LightPreset::RemoveKeyframe(int index) {
  mKeyframes.erase(mKeyframes.begin() + index);
  ForEachTrackList([&](auto& tracks) {
    for (auto& track : tracks) track.keys.erase(track.keys.begin() + index);
  });
}

void LightPreset::SetKeyframe(int index) {
  for (auto& track : mSpotlights) FillSpotPresetData(*track.target, track.keys[index], kCaptureAll);
  for (auto& track : mEnvironments) FillEnvPresetData(*track.target, track.keys[index]);
  for (auto& track : mLights) FillLightPresetData(*track.target, track.keys[index]);
  for (auto& track : mDrawers) FillSpotlightDrawerPresetData(*track.target, track.keys[index]);
}

void LightPreset::SetSpotlight(Spotlight* spotlight, int mask) {
  AddSpotlight(spotlight);
  for (auto& key : FindTrack(mSpotlights, spotlight)->keys)
    FillSpotPresetData(*spotlight, key, mask);
  mShown.reset();
}

void LightPreset::OnSetKeyframe(int index) {
  // The targets show translated colours, which must not be translated twice.
  if (mHue || !HasKeyframe(index)) return;
  SyncKeyframeTargets();
  SetKeyframe(index);
  OnViewKeyframe(index);
}

void LightPreset::OnViewKeyframe(int index) {
  if (!HasKeyframe(index)) return;
  ApplyState(index);
  mShown.reset();
  Animate(1);
}
