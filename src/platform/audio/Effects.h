#pragma once

#include <memory>

#include "platform/audio/AudioFormat.h"

namespace platform {

/// Runs on an effect bus, on the audio thread. Made on the main thread, and then the Mixer's.
class Effect {
 public:
  virtual ~Effect() = default;
  /// Replaces what was sent to the bus by the effect's return, which holds none of the dry sound.
  virtual void Process(StereoBlock& bus) = 0;
};

// Settings outside their range are taken as the nearest value inside it.

struct ReverbSettings {
  float time = 3.0f;        ///< Seconds to decay by 60 dB.
  float preDelay = 0.1f;    ///< Seconds, up to 1.
  float damping = 0.5f;     ///< 0 to 1: how much sooner the treble dies.
  float coloration = 0.5f;  ///< 0 to 1: how much the echoes are smeared.
  float crosstalk = 0.3f;   ///< 0 to 1: how much each side leaks into the other.
  float volume = 0.5f;      ///< 0 to 1.
};

struct DelaySettings {
  float delayMs = 500.0f;
  float feedback = 0.5f;  ///< 0 to just under 1.
  float volume = 1.0f;    ///< 0 to 1.
};

/// A delay whose length swings to and fro, a quarter of a cycle apart on the two sides. With a
/// short delay and much feedback it is a flanger.
struct ChorusSettings {
  float delayMs = 15.0f;
  float swingMs = 0.0f;  ///< Either way; no more than the delay.
  float rateHz = 2.0f;
  float feedback = 0.0f;  ///< 0 to just under 1.
};

std::unique_ptr<Effect> MakeEffect(const ReverbSettings& settings);
std::unique_ptr<Effect> MakeEffect(const DelaySettings& settings);
std::unique_ptr<Effect> MakeEffect(const ChorusSettings& settings);

}  // namespace platform
