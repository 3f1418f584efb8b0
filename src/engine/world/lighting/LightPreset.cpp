#include "engine/world/lighting/LightPreset.h"

#include "engine/char/skeleton/Character.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/system/Platform.h"
#include "engine/world/lighting/LightHue.h"
#include "engine/world/lighting/SpotlightDrawer.h"

namespace {

template <class Target>
void Retarget(ObjOwnerPtr<Target>& target, Vtn::Object* to) {
  target = dynamic_cast<Target*>(to);
}

}  // namespace

LightPreset::LightPreset() = default;

LightPreset::~LightPreset() = default;

bool LightPreset::PlatformOk() const {
  return mSettings.platformOnly == kPlatformNone || mSettings.platformOnly == kSystemPlatform;
}

void LightPreset::SetHue(LightHue* hue) { mHue = hue; }

void LightPreset::Clear() {
  mKeyframes.clear();
  ForEachTrackList([](auto& tracks) { tracks.clear(); });
  CacheFrames();
}

void LightPreset::Replace(Vtn::Object* from, Vtn::Object* to) {
  ForEachTrackList([&](auto& tracks) {
    for (auto& track : tracks) {
      if (track.target.Is(from)) Retarget(track.target, to);
    }
    tracks.remove_if([](const auto& track) { return !track.target; });
  });
}

void LightPreset::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const LightPreset*>(from);
  if (!source) return;
  mKeyframes = source->mKeyframes;
  mSpotlights = source->mSpotlights;
  mEnvironments = source->mEnvironments;
  mLights = source->mLights;
  mDrawers = source->mDrawers;
  mSettings = source->mSettings;
  mTrigger = source->mTrigger;
  CacheFrames();
}

DataNode LightPreset::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LightPreset> kMessages{
      {"set_keyframe", &LightPreset::OnSetKeyframe},
      {"view_keyframe", &LightPreset::OnViewKeyframe},
      {"next", [](LightPreset&) { OnNext(); }},
      {"prev", [](LightPreset&) { OnPrev(); }},
      {"first", [](LightPreset&) { OnFirst(); }},
      {"reset_events", [](LightPreset&) { ResetEvents(); }},
  };
  return kMessages.Dispatch<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

bool LightPreset::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<LightPreset> kProperties{
      {"keyframes", &LightPreset::SyncKeyframes, &LightPreset::CacheFrames},
      {"looping", &LightPreset::Setting<&Settings::looping>},
      {"category", &LightPreset::Setting<&Settings::category>},
      {"adjectives", &LightPreset::Setting<&Settings::adjectives>},
      {"trigger", &LightPreset::mTrigger},
      {"fade_in", &LightPreset::Setting<&Settings::fadeIn>},
      {"min_excitement", &LightPreset::Setting<&Settings::minExcitement>},
      {"max_excitement", &LightPreset::Setting<&Settings::maxExcitement>},
      {"manual", &LightPreset::Setting<&Settings::manual>},
      {"locked", &LightPreset::Setting<&Settings::locked>},
      {"platform_only", &LightPreset::Setting<&Settings::platformOnly>},
      {"hue", &LightPreset::mHue},
  };
  return kProperties.Sync<RndAnimatable, Vtn::Object>(*this, value, path, index, op);
}

/// The tracks gain and lose their entries with the keyframes.
bool LightPreset::SyncKeyframes(DataNode& value, DataArray* path, int index, PropOp op) {
  const bool resizes = index + 1 == path->Size() && (op == kPropInsert || op == kPropRemove);
  if (!resizes) return PropSync(mKeyframes, value, path, index, op);
  const std::optional<int> at = PropListIndex(path, index, op, NumKeyframes());
  if (at) op == kPropInsert ? InsertKeyframe(*at) : RemoveKeyframe(*at);
  return at.has_value();
}

bool LightPreset::Keyframe::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Keyframe> kProperties{
      {"description", &Keyframe::description},
      {"duration", &Keyframe::duration},
      {"fade_out", &Keyframe::fadeOut},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
