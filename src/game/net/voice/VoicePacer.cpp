#include "game/net/voice/VoicePacer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "platform/machine/Clock.h"

namespace {

/// How far the samples may stray from the clock before they are brought back.
constexpr int kSlackMs = 40;

/// A windowed sinc that keeps what lies below three quarters of the highest frequency that the
/// output can hold.
std::vector<float> MakeLowPass(int decimation) {
  constexpr int kLobes = 16;
  constexpr double kCutoff = 0.75;
  const int taps = kLobes * decimation + 1;
  std::vector<float> kernel(taps);
  for (int i = 0; i < taps; ++i) {
    const double x = std::numbers::pi * kCutoff * (i - taps / 2) / decimation;
    const double sinc = x == 0 ? 1 : std::sin(x) / x;
    const double window = 0.54 - 0.46 * std::cos(2 * std::numbers::pi * i / (taps - 1));
    kernel[i] = static_cast<float>(sinc * window);
  }
  const float sum = std::accumulate(kernel.begin(), kernel.end(), 0.0f);
  for (float& tap : kernel) tap /= sum;
  return kernel;
}

}  // namespace

void VoicePacer::Start(int outputRate) {
  mOutputRate = outputRate;
  mStartMs = platform::Clock::Millis();
  mMade = 0;
  mReady.clear();
  mHistory.clear();
}

void VoicePacer::Add(std::span<const int16_t> samples, int inputRate) {
  Resample(samples, inputRate);
  const double elapsedMs = platform::Clock::Millis() - mStartMs;
  const auto due = static_cast<int64_t>(elapsedMs * mOutputRate / 1000);
  const int64_t missing = due - mMade - std::ssize(mResampled);
  const int64_t slack = kSlackMs * mOutputRate / 1000;
  if (missing < -slack) return;
  if (missing > slack) {
    mReady.insert(mReady.end(), missing, 0);
    mMade += missing;
  }
  mReady.insert(mReady.end(), mResampled.begin(), mResampled.end());
  mMade += std::ssize(mResampled);
}

void VoicePacer::Resample(std::span<const int16_t> samples, int inputRate) {
  mResampled.clear();
  const int decimation = inputRate / mOutputRate;
  if (decimation == 0) return;
  if (std::exchange(mInputRate, inputRate) != inputRate) {
    mKernel = MakeLowPass(decimation);
    mHistory.clear();
  }
  mHistory.insert(mHistory.end(), samples.begin(), samples.end());
  size_t at = 0;
  for (; at + mKernel.size() <= mHistory.size(); at += decimation) {
    const float value =
        std::inner_product(mKernel.begin(), mKernel.end(), mHistory.begin() + at, 0.0f);
    mResampled.push_back(
        static_cast<int16_t>(std::clamp<float>(std::round(value), INT16_MIN, INT16_MAX)));
  }
  mHistory.erase(mHistory.begin(), mHistory.begin() + at);
}

bool VoicePacer::Take(std::span<int16_t> packet) {
  if (mReady.size() < packet.size()) return false;
  std::copy_n(mReady.begin(), packet.size(), packet.begin());
  mReady.erase(mReady.begin(), mReady.begin() + packet.size());
  return true;
}
