#include "engine/synth/voice/WiiFX.h"

#include "engine/system/SystemConfig.h"
#include "platform/audio/Effects.h"
#include "platform/audio/Mixer.h"

WiiFX* TheWiiFX = nullptr;

namespace {

constexpr int kReverbOffPreset = 4;
constexpr int kReverbOnPreset = 5;

bool IsBus(int bus) { return bus >= 0 && bus < platform::kNumEffectBuses; }

platform::ReverbSettings ReadReverb(const DataArray& preset) {
  return {.time = preset.Find<float>("time"),
          .preDelay = preset.Find<float>("delay"),
          .damping = preset.Find<float>("damping"),
          .coloration = preset.Find<float>("coloration"),
          .crosstalk = preset.Find<float>("crosstalk"),
          .volume = preset.Find<float>("volume")};
}

/// The feedback and the volume are percentages.
platform::DelaySettings ReadDelay(const DataArray& preset) {
  return {.delayMs = preset.Find<float>("delay"),
          .feedback = preset.Find<float>("feedback") / 100.0f,
          .volume = preset.Find<float>("volume") / 100.0f};
}

/// All three are milliseconds.
platform::ChorusSettings ReadChorus(const DataArray& preset) {
  return {.delayMs = preset.Find<float>("delay"),
          .swingMs = preset.Find<float>("variation"),
          .rateHz = 1000.0f / std::max(preset.Find<float>("period"), 1.0f)};
}

/// The depth is a fraction of the delay.
platform::ChorusSettings ReadExtendedChorus(const DataArray& preset) {
  const float delayMs = preset.Find<float>("delay");
  return {.delayMs = delayMs,
          .swingMs = delayMs * preset.Find<float>("depth"),
          .rateHz = preset.Find<float>("rate"),
          .feedback = preset.Find<float>("feedback")};
}

/// Null for a mode that is no effect.
std::unique_ptr<platform::Effect> MakeEffect(FXMode mode, const DataArray& preset) {
  switch (mode) {
    case kFXModeReverb:
      return platform::MakeEffect(ReadReverb(preset));
    case kFXModeDelay:
      return platform::MakeEffect(ReadDelay(preset));
    case kFXModeChorus:
      return platform::MakeEffect(ReadChorus(preset));
    case kFXModeWideChorus:
    case kFXModeFlanger:
      return platform::MakeEffect(ReadExtendedChorus(preset));
    default:
      return nullptr;
  }
}

}  // namespace

void WiiFX::Init(platform::Mixer& mixer) {
  mMixer = &mixer;
  mPresets = SystemConfig("synth", "fx");
}

void WiiFX::Terminate() { *this = {}; }

bool WiiFX::SetFX(int bus, int preset) {
  if (!IsBus(bus) || !mPresets) return false;
  const DataArray* settings = mPresets->FindArray(MakeString("effect_%i", preset), false);
  if (!settings) return false;

  const FXMode mode = settings->Find<FXMode>("mode");
  std::unique_ptr<platform::Effect> effect = MakeEffect(mode, *settings);
  if (!effect && mode != kFXModeOff) return false;
  mMixer->SetEffect(bus, std::move(effect));
  mCurrentFX[bus] = mode;
  return true;
}

bool WiiFX::SetReverb(int bus, bool on) {
  return on == IsReverb(bus) || SetFX(bus, on ? kReverbOnPreset : kReverbOffPreset);
}

bool WiiFX::IsReverb(int bus) const { return IsBus(bus) && mCurrentFX[bus] == kFXModeReverb; }
