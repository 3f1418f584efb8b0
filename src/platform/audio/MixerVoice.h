#pragma once

#include <array>
#include <cstdint>

#include "platform/audio/AudioFormat.h"
#include "platform/audio/Sound.h"

namespace platform {

/// The direct output, then each effect bus.
using MixTargets = std::array<StereoBlock, 1 + kNumEffectBuses>;

/// What the audio thread reports of a voice after each block.
struct VoiceStatus {
  int frame = 0;      ///< The next frame of the sound to be mixed.
  float step = 0.0f;  ///< Frames of the sound for each frame of output.
  int runFrames = 0;  ///< Output since it started or resumed, up to a second; 0 while it is still.
  bool ended = false;
};

/// The audio thread's side of one voice: decodes, resamples and mixes. Owned by the MixerCore.
class MixerVoice {
 public:
  /// Frames of a sound for each frame of output, at the very most.
  static constexpr int kMaxStep = 16;

  /// Takes a clamped sound, and waits at its start.
  void Load(const Sound& sound);
  /// Moves to a distance from where another voice is in a ring of the same size.
  void Follow(const MixerVoice& leader, int offsetFrames);
  void SetRunning(bool running);
  void SetRate(double framesPerSecond);
  void SetMix(const VoiceMix& mix);
  /// The input level is an amplitude ratio that comes before everything in VoiceMix.
  void RampInput(float from, float to, int frames);

  void MixInto(MixTargets& targets);
  VoiceStatus Status() const;

 private:
  /// The interpolator looks at one frame before the current one and two after it.
  static constexpr int kWindowFrames = 4;

  struct Gain {
    float left = 0.0f;
    float right = 0.0f;
    bool operator==(const Gain&) const = default;
  };
  using Gains = std::array<Gain, std::tuple_size_v<MixTargets>>;

  void Resample(const float* source, MonoBlock& output) const;
  void ApplyInput(MonoBlock& block);
  void Advance(int frames);

  Sound mSound{.end = 0};
  SoundReader mReader;
  std::array<float, kWindowFrames> mWindow{};
  bool mPrimed =
      false;  ///< The window is first filled on starting: a ring may be empty until then.
  int mFrame = 0;
  uint32_t mFraction = 0;
  uint64_t mStep = 0;  ///< 32.32 fixed point.

  bool mRunning = false;
  bool mEnded = false;
  int mRunFrames = 0;

  float mInput = 1.0f;
  float mInputSlope = 0.0f;
  int mInputRampFrames = 0;
  Gains mGains{};        ///< As at the end of the last block.
  Gains mTargetGains{};  ///< Reached over the next block, so that a change does not click.
};

}  // namespace platform
