#pragma once

#include <cstdint>
#include <memory>

namespace platform {

class MixerCore;

/// The machine's default audio output, whose thread pulls blocks from a MixerCore for as long as
/// this object exists. Owned by the Mixer.
class SoundCard {
 public:
  /// Null when the machine has no output that works.
  static std::unique_ptr<SoundCard> Open(MixerCore& core);

  SoundCard(const SoundCard&) = delete;
  SoundCard& operator=(const SoundCard&) = delete;
  /// Returns once the audio thread has ended.
  ~SoundCard();

 private:
  explicit SoundCard(uint32_t device) : mDevice(device) {}

  uint32_t mDevice;
};

}  // namespace platform
