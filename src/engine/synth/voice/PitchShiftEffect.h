#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace soundtouch {
class SoundTouch;
}

/// Changes the pitch of a run of sample blocks and keeps their length. Owned by a RingPitchShifter.
class PitchShiftEffect {
 public:
  enum Parameter : int { kPitchRatio, kSampleRate };

  /// The output is this many blocks behind the input.
  static constexpr int kPrimingBlocks = 6;

  PitchShiftEffect();
  ~PitchShiftEffect();

  void SetParameter(Parameter parameter, float value);
  /// Forgets what was fed.
  void Reset();

  /// Feeds one block of interleaved samples, and answers whether one was written to `out`: not
  /// while priming, and never at a ratio of 1.
  bool Process(std::span<const int16_t> in, std::span<int16_t> out, int channels);

 private:
  void ApplyRatio();

  std::unique_ptr<soundtouch::SoundTouch> mProcessor;
  std::vector<float> mScratch;
  float mWantedRatio = 1.0f;
  float mAppliedRatio = 1.0f;
  int mBlocksFed = 0;
};
