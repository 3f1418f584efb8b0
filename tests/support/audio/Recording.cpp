#include "support/audio/Recording.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>
#include <span>

#include "platform/audio/Mixer.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

std::span<const float> Last(const std::vector<float>& samples, double ms) {
  return std::span(samples).last(
      std::min<size_t>(samples.size(), ms * platform::kOutputRate / 1000));
}

/// One bin of a Fourier transform, under a Hann window.
double Amplitude(std::span<const float> samples, double hz) {
  if (samples.empty()) return 0.0;
  std::complex<double> sum;
  for (size_t i = 0; i < samples.size(); ++i) {
    const double window = 1.0 - std::cos(kTurn * i / samples.size());
    sum += samples[i] * window * std::polar(1.0, kTurn * hz * i / platform::kOutputRate);
  }
  return 2 * std::abs(sum) / samples.size();
}

}  // namespace

void Recording::StartRecording(platform::Mixer& mixer) {
  mixer.SetPump({.listener = [this](const platform::StereoBlock& block) {
    mLeft.insert(mLeft.end(), block.left.begin(), block.left.end());
    mRight.insert(mRight.end(), block.right.begin(), block.right.end());
  }});
}

void Recording::Clear() {
  mLeft.clear();
  mRight.clear();
}

float Recording::ToneLevel(double hz, double ms) const {
  return std::hypot(Amplitude(Last(mLeft, ms), hz), Amplitude(Last(mRight, ms), hz));
}

float Recording::Peak(double ms) const {
  float peak = 0.0f;
  for (const std::vector<float>* side : {&mLeft, &mRight}) {
    for (const float sample : Last(*side, ms)) peak = std::max(peak, std::abs(sample));
  }
  return peak;
}

float Recording::Loudness() const {
  const auto energy = [](const std::vector<float>& side) {
    return std::inner_product(side.begin(), side.end(), side.begin(), 0.0f);
  };
  const float count = 2.0f * std::max<size_t>(mLeft.size(), 1);
  return std::sqrt((energy(mLeft) + energy(mRight)) / count);
}
