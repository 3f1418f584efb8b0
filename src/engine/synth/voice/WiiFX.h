#pragma once

#include <array>

#include "engine/synth/FXCore.h"
#include "engine/system/data/DataArray.h"
#include "platform/audio/AudioFormat.h"

namespace platform {
class Mixer;
}

/// Puts the numbered presets of the configuration, "synth" "fx" "effect_%i", on the mixer's three
/// effect buses. TheWiiFX exists from SynthInit to SynthTerminate; with the null synthesiser it has
/// no presets.
class WiiFX {
 public:
  void Init(platform::Mixer& mixer);
  void Terminate();

  /// False, with nothing changed, when there is no such bus or preset or its mode is no effect.
  bool SetFX(int bus, int preset);
  /// Leaves alone a bus that is already as asked, whatever else it runs.
  bool SetReverb(int bus, bool on);
  bool IsReverb(int bus) const;

 private:
  platform::Mixer* mMixer = nullptr;
  DataArrayPtr mPresets;
  std::array<FXMode, platform::kNumEffectBuses> mCurrentFX{};
};

extern WiiFX* TheWiiFX;
