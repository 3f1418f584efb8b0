#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Brings a microphone's samples to the rate of the voice channel, and keeps their number in step
/// with the clock. The listeners play each packet at its own time, counted from the first, so after
/// a gap that nothing fills all would come too late.
class VoicePacer {
 public:
  /// From now on the samples count.
  void Start(int outputRate);
  /// Once a frame, with what the microphone heard in it. An input rate below the output's gives
  /// silence.
  void Add(std::span<const int16_t> samples, int inputRate);
  /// Fills the packet; false while there is not enough for a whole one.
  bool Take(std::span<int16_t> packet);

 private:
  void Resample(std::span<const int16_t> samples, int inputRate);

  int mOutputRate = 1;
  double mStartMs = 0;
  int64_t mMade = 0;  ///< Samples since the start.
  std::vector<int16_t> mReady;

  int mInputRate = 0;
  std::vector<float> mKernel;     ///< Of the low-pass.
  std::vector<int16_t> mHistory;  ///< The input that the next sample needs.
  std::vector<int16_t> mResampled;
};
