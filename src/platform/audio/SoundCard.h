#pragma once

#include <cstdint>
#include <memory>

namespace platform {

class MixerCore;

/// The machine's default audio output, whose thread pulls blocks from a MixerCore for as long as
/// this object exists. Owned by the Mixer.
class SoundCard {
 public:
  /// Between two looks for an output.
  static constexpr int64_t kRetryNanos = 1'000'000'000;

  /// Null when the machine has no output that works.
  static std::unique_ptr<SoundCard> Open(MixerCore& core);

  SoundCard(const SoundCard&) = delete;
  SoundCard& operator=(const SoundCard&) = delete;
  /// Returns once the audio thread has ended.
  ~SoundCard();

  /// Once a frame: when the output has been pulled out, moves to the one that is now the default.
  void Poll();

 private:
  SoundCard(MixerCore& core, uint32_t device) : mCore(core), mDevice(device) {}

  MixerCore& mCore;
  uint32_t mDevice;
  int64_t mNextTryNanos = 0;
};

}  // namespace platform
