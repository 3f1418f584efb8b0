#pragma once

// What a lighting preset holds for each kind of target, and the three things that it does with an
// entry: Fill takes it from the target, Animate blends it toward another, and AnimateFromPreset
// lays it over the target. Colours are packed as 0xBBGGRR.

#include <array>
#include <cstdint>

#include "engine/math/Color.h"
#include "engine/math/Quat.h"
#include "engine/obj/ObjPtr.h"

class LightHue;
class RndEnviron;
class RndLight;
class RndTransformable;
class Spotlight;
class SpotlightDrawer;

/// Which of a spotlight's settings a capture takes.
enum SpotlightCapture : int { kCaptureColoring = 1, kCaptureTargeting = 2, kCaptureAll = -1 };

/// What both forms of a spotlight's entry hold.
struct SpotlightLook {
  float Intensity() const;
  void SetIntensity(float value);

  bool operator==(const SpotlightLook&) const;

  uint16_t intensity = 0;  ///< In 255ths.
  int color = 0;
  bool flare = true;
  bool aims = true;
  ObjPtr<RndTransformable> target;
  Symbol subpart;
};

/// A spotlight in a keyframe. An orientation of zero leaves the direction to the target.
struct SpotlightEntryCompressed : SpotlightLook {
  Vtn::Quat Orientation() const;
  void SetOrientation(const Vtn::Quat& q);

  bool operator==(const SpotlightEntryCompressed& other) const {
    return SpotlightLook::operator==(other) && orientation == other.orientation;
  }

  std::array<int8_t, 4> orientation{};  ///< In 127ths.
  bool off = true;                      ///< Dark, and left so by captures.
};

/// A spotlight between keyframes.
struct SpotlightEntry : SpotlightLook {
  SpotlightEntry() = default;
  SpotlightEntry(const SpotlightEntryCompressed& key)
      : SpotlightLook(key), orientation(key.Orientation()) {}

  void Animate(Spotlight& spotlight, const SpotlightEntry& other, float x);
  /// Toward the target when there is one to aim at, and otherwise the orientation.
  Vtn::Quat CalculateDirection(Spotlight& spotlight) const;

  Vtn::Quat orientation{0, 0, 0, 0};
};

struct EnvironmentEntry {
  void Animate(const EnvironmentEntry& other, float x);
  bool operator==(const EnvironmentEntry&) const = default;

  Vtn::Color ambientColor;
  bool fogEnable = false;
  float fogStart = 0;
  float fogEnd = 0;
  Vtn::Color fogColor;
};

struct EnvLightEntry {
  void Animate(const EnvLightEntry& other, float x);
  bool operator==(const EnvLightEntry&) const = default;

  Vtn::Quat rotation;  ///< In the world, as the position is.
  Vector3 position;
  int color = 0;
  float range = 0;
  int type = 0;
};

struct SpotlightDrawerEntry {
  void Animate(const SpotlightDrawerEntry& other, float x);
  bool operator==(const SpotlightDrawerEntry&) const = default;

  float total = 0;
  float baseIntensity = 0;
  float smokeIntensity = 0;
};

/// `mask` is a SpotlightCapture.
void FillSpotPresetData(const Spotlight& spotlight, SpotlightEntryCompressed& entry, int mask);
void FillEnvPresetData(const RndEnviron& env, EnvironmentEntry& entry);
void FillLightPresetData(RndLight& light, EnvLightEntry& entry);
void FillSpotlightDrawerPresetData(const SpotlightDrawer& drawer, SpotlightDrawerEntry& entry);

/// How an entry is laid over its target.
struct PresetOverlay {
  Vtn::Color TranslateColor(const Vtn::Color& color) const;
  /// Switches and targets change only at full weight.
  bool Replaces() const { return weight == 1; }

  float weight = 1;
  const LightHue* hue = nullptr;
};

// Each leaves alone what its target does not want animated by presets.
void AnimateSpotFromPreset(Spotlight& spotlight, const SpotlightEntry& entry,
                           const PresetOverlay& overlay);
void AnimateEnvFromPreset(RndEnviron& env, const EnvironmentEntry& entry,
                          const PresetOverlay& overlay);
void AnimateLightFromPreset(RndLight& light, const EnvLightEntry& entry,
                            const PresetOverlay& overlay);
void AnimateSpotlightDrawerFromPreset(SpotlightDrawer& drawer, const SpotlightDrawerEntry& entry,
                                      float weight);
