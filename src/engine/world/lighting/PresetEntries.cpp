#include "engine/world/lighting/PresetEntries.h"

#include <algorithm>
#include <limits>

#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/world/lighting/LightHue.h"
#include "engine/world/lighting/SpotlightDrawer.h"

namespace {

constexpr float kIntensitySteps = 255;
constexpr float kOrientationSteps = 127;
constexpr Vtn::Quat kNoOrientation{0, 0, 0, 0};

int InterpPacked(int a, int b, float x) {
  return Interp(Vtn::Color::FromPacked(a), Vtn::Color::FromPacked(b), x).Pack();
}

/// Where fog goes when it is turned off.
float BeyondSight() {
  return RndCam::Current() ? RndCam::Current()->FarPlane() : std::numeric_limits<float>::max();
}

/// Exact at the end, even from as far away as BeyondSight.
float InterpDistance(float a, float b, float x) { return x == 1 ? b : Interp(a, b, x); }

void BlendFog(EnvironmentEntry& fog, const EnvironmentEntry& goal, float x) {
  if (goal.fogEnable) fog.fogColor = Interp(fog.fogColor, goal.fogColor, x);
  fog.fogStart = InterpDistance(fog.fogStart, goal.fogEnable ? goal.fogStart : BeyondSight(), x);
  fog.fogEnd = InterpDistance(fog.fogEnd, goal.fogEnable ? goal.fogEnd : BeyondSight(), x);
  if (x == 1) fog.fogEnable = goal.fogEnable;
}

void AnimateSpotColor(Spotlight& spotlight, const SpotlightEntry& entry,
                      const PresetOverlay& overlay) {
  const Vtn::Color color = overlay.TranslateColor(Vtn::Color::FromPacked(entry.color));
  spotlight.SetColorIntensity(Interp(spotlight.Color(), color, overlay.weight),
                              Interp(spotlight.Intensity(), entry.Intensity(), overlay.weight));
  if (overlay.Replaces()) spotlight.SetFlareEnabled(entry.flare);
}

void AnimateSpotAim(Spotlight& spotlight, const SpotlightEntry& entry,
                    const PresetOverlay& overlay) {
  Vtn::Quat goal;
  if (!entry.aims) {
    spotlight.StopAiming();
  } else if (entry.orientation != kNoOrientation) {
    goal = entry.orientation;
  } else {
    goal = entry.CalculateDirection(spotlight);
  }
  spotlight.SetPresetOrientation(Interp(spotlight.PresetOrientation(), goal, overlay.weight));
  if (overlay.Replaces()) spotlight.SetTarget(entry.target, entry.subpart);
}

}  // namespace

float SpotlightLook::Intensity() const { return intensity / kIntensitySteps; }

void SpotlightLook::SetIntensity(float value) {
  intensity = std::clamp<int>(TruncateToInt(value * kIntensitySteps), 0, UINT16_MAX);
}

bool SpotlightLook::operator==(const SpotlightLook& other) const {
  return intensity == other.intensity && color == other.color && flare == other.flare &&
         aims == other.aims && target.Is(other.target.Target()) && subpart == other.subpart;
}

Vtn::Quat SpotlightEntryCompressed::Orientation() const {
  const auto [x, y, z, w] = orientation;
  return {x / kOrientationSteps, y / kOrientationSteps, z / kOrientationSteps,
          w / kOrientationSteps};
}

void SpotlightEntryCompressed::SetOrientation(const Vtn::Quat& q) {
  const auto toSteps = [](float value) {
    const float steps =
        std::clamp(kOrientationSteps * value + 0.5f, -kOrientationSteps, kOrientationSteps);
    return static_cast<int8_t>(TruncateToInt(std::floor(steps)));
  };
  orientation = {toSteps(q.x), toSteps(q.y), toSteps(q.z), toSteps(q.w)};
}

Vtn::Quat SpotlightEntry::CalculateDirection(Spotlight& spotlight) const {
  RndTransformable* aim = subpart.Null() ? target.Get() : FindSubpart(target, subpart);
  return aims && aim ? Vtn::Quat::FromMatrix(spotlight.CalculateDirection(aim)) : orientation;
}

void SpotlightEntry::Animate(Spotlight& spotlight, const SpotlightEntry& other, float x) {
  SetIntensity(Interp(Intensity(), other.Intensity(), x));
  color = InterpPacked(color, other.color, x);
  const Vtn::Quat from = CalculateDirection(spotlight);
  const Vtn::Quat to = other.CalculateDirection(spotlight);
  orientation = from == kNoOrientation && to == kNoOrientation ? from : Interp(from, to, x);
  if (x != 1) return;
  flare = other.flare;
  aims = other.aims;
  target = other.target;
  subpart = other.subpart;
}

void EnvironmentEntry::Animate(const EnvironmentEntry& other, float x) {
  ambientColor = Interp(ambientColor, other.ambientColor, x);
  BlendFog(*this, other, x);
}

void EnvLightEntry::Animate(const EnvLightEntry& other, float x) {
  color = InterpPacked(color, other.color, x);
  range = Interp(range, other.range, x);
  rotation = Interp(rotation, other.rotation, x);
  position = Interp(position, other.position, x);
}

void SpotlightDrawerEntry::Animate(const SpotlightDrawerEntry& other, float x) {
  total = Interp(total, other.total, x);
  baseIntensity = Interp(baseIntensity, other.baseIntensity, x);
  smokeIntensity = Interp(smokeIntensity, other.smokeIntensity, x);
}

void FillSpotPresetData(const Spotlight& spotlight, SpotlightEntryCompressed& entry, int mask) {
  if (entry.off || mask == 0) return;
  entry.flare = spotlight.FlareEnabled();
  if (mask & kCaptureColoring) {
    entry.SetIntensity(spotlight.Intensity());
    entry.color = spotlight.Color().Pack();
  }
  if (mask & kCaptureTargeting) {
    entry.target = spotlight.Target();
    entry.subpart = spotlight.Subpart();
    entry.SetOrientation(entry.target ? kNoOrientation
                                      : Vtn::Quat::FromMatrix(spotlight.LocalXfm().m));
  }
}

void FillEnvPresetData(const RndEnviron& env, EnvironmentEntry& entry) {
  entry = {env.AmbientColor(), env.FogEnable(), env.FogStart(), env.FogEnd(), env.FogColor()};
}

void FillLightPresetData(RndLight& light, EnvLightEntry& entry) {
  const Transform& world = light.WorldXfm();
  entry = {Vtn::Quat::FromMatrix(world.m), world.v, light.Color().Pack(), light.Range(),
           light.LightType()};
}

void FillSpotlightDrawerPresetData(const SpotlightDrawer& drawer, SpotlightDrawerEntry& entry) {
  const SpotlightDrawer::Levels& levels = drawer.GetLevels();
  entry = {levels.total, levels.baseIntensity, levels.smokeIntensity};
}

Vtn::Color PresetOverlay::TranslateColor(const Vtn::Color& color) const {
  return hue ? hue->TranslateColor(color) : color;
}

void AnimateSpotFromPreset(Spotlight& spotlight, const SpotlightEntry& entry,
                           const PresetOverlay& overlay) {
  if (spotlight.AnimateColorFromPreset()) AnimateSpotColor(spotlight, entry, overlay);
  if (spotlight.AnimatePositionFromPreset()) AnimateSpotAim(spotlight, entry, overlay);
}

void AnimateEnvFromPreset(RndEnviron& env, const EnvironmentEntry& entry,
                          const PresetOverlay& overlay) {
  if (!env.AnimateFromPreset()) return;
  EnvironmentEntry now;
  FillEnvPresetData(env, now);
  EnvironmentEntry goal = entry;
  goal.ambientColor = overlay.TranslateColor(entry.ambientColor);
  goal.ambientColor.a = now.ambientColor.a;
  goal.fogColor = overlay.TranslateColor(entry.fogColor);

  now.Animate(goal, overlay.weight);
  env.SetAmbientColor(now.ambientColor);
  env.SetFogColor(now.fogColor);
  env.SetFogRange(now.fogStart, now.fogEnd);
  env.SetFogEnable(now.fogEnable);
}

void AnimateLightFromPreset(RndLight& light, const EnvLightEntry& entry,
                            const PresetOverlay& overlay) {
  const float weight = overlay.weight;
  if (light.AnimateColorFromPreset()) {
    light.SetColor(
        Interp(light.Color(), overlay.TranslateColor(Vtn::Color::FromPacked(entry.color)), weight));
    light.SetRange(Interp(light.Range(), entry.range, weight));
  }
  if (light.AnimatePositionFromPreset()) {
    const Transform goal{MakeRotMatrix(entry.rotation), entry.position};
    light.SetWorldXfm(Interp(light.WorldXfm(), goal, weight));
  }
}

void AnimateSpotlightDrawerFromPreset(SpotlightDrawer& drawer, const SpotlightDrawerEntry& entry,
                                      float weight) {
  SpotlightDrawerEntry now;
  FillSpotlightDrawerPresetData(drawer, now);
  now.Animate(entry, weight);
  drawer.SetLevels({now.total, now.baseIntensity, now.smokeIntensity});
}
