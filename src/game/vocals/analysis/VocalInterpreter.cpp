#include "game/vocals/analysis/VocalInterpreter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

using std::numbers::pi;

constexpr int kTapBits = 12;
constexpr int kTwiddleBits = 14;

int16_t Wrap16(int64_t value) { return static_cast<int16_t>(value); }

int64_t Power(ComplexSample z) { return int64_t{z.re} * z.re + int64_t{z.im} * z.im; }

int ComplexMagnitude(ComplexSample z) { return static_cast<int>(std::sqrt(Power(z))); }

int16_t ComplexSqrMagnitude(ComplexSample z) { return Wrap16(Power(z)); }

ComplexSample ComplexDiff(ComplexSample a, ComplexSample b) {
  return {Wrap16(a.re - b.re), Wrap16(a.im - b.im)};
}

void PreemphasizeBuffer(std::span<int16_t> frame) {
  for (size_t i = 1; i + 1 < frame.size(); ++i) {
    frame[i] = Wrap16(frame[i + 1] - static_cast<int>(0.95f * frame[i]));
  }
  frame.back() = 0;
}

void WindowBuffer(std::span<int16_t> frame) {
  constexpr int kTaper = 12;
  for (int i = 0; i < kTaper; ++i) {
    for (int16_t* sample : {&frame[i], &frame[frame.size() - 1 - i]}) {
      *sample = Wrap16(Wrap16(i * *sample) / kTaper);
    }
  }
}

void Radix2BitReverse(std::span<ComplexSample> values) {
  for (size_t i = 1, reversed = 0; i < values.size(); ++i) {
    size_t bit = values.size() / 2;
    for (; reversed & bit; bit /= 2) reversed ^= bit;
    reversed |= bit;
    if (i < reversed) std::swap(values[i], values[reversed]);
  }
}

/// Halves its results, so that they stay within 16 bits.
void Butterfly(ComplexSample twiddle, ComplexSample& top, ComplexSample& bottom) {
  const int re = twiddle.re * bottom.re - twiddle.im * bottom.im;
  const int im = twiddle.re * bottom.im + twiddle.im * bottom.re;
  const auto halfSum = [](int a, int product) {
    return Wrap16(((a << kTwiddleBits) + product) >> (kTwiddleBits + 1));
  };
  bottom = {halfSum(top.re, -re), halfSum(top.im, -im)};
  top = {halfSum(top.re, re), halfSum(top.im, im)};
}

}  // namespace

VocalInterpreter::VocalInterpreter(int inRate, int targetRate)
    : mDecimation(inRate / targetRate), mTaps(MakeLowpassFIRFilter(targetRate / 2, inRate)) {}

VocalInterpreter::Taps VocalInterpreter::MakeLowpassFIRFilter(int cutoffHz, int sampleRate) {
  Taps taps;
  for (int i = 0; i < kNumTaps; ++i) {
    const double t = i - (kNumTaps - 1) / 2.0;
    const double tap = std::sin(2 * pi * cutoffHz * t / sampleRate) / (pi * t);
    taps[i] = static_cast<int16_t>(tap * (1 << kTapBits));
  }
  return taps;
}

void VocalInterpreter::AnalyzeFrame(std::span<const int16_t> samples) {
  DownSampleInto(mHistory, samples);
  mFrame = mHistory;
  PreemphasizeBuffer(mFrame);
  WindowBuffer(mFrame);
}

void VocalInterpreter::DownSampleInto(Frame& frame, std::span<const int16_t> samples) const {
  const int usable = std::max(static_cast<int>(samples.size()) - kNumTaps, 0);
  const int count = std::min(usable / mDecimation, kFrameSize);
  const int start = count == kFrameSize ? usable - kFrameSize * mDecimation : 0;
  std::shift_left(frame.begin(), frame.end(), count);
  for (int i = 0; i < count; ++i) {
    const int16_t* input = &samples[start + i * mDecimation];
    const int sum = std::inner_product(mTaps.begin(), mTaps.end(), input, 0);
    frame[kFrameSize - count + i] = Wrap16(sum >> kTapBits);
  }
}

VocalInterpreter::ComplexFrame VocalInterpreter::Radix2Twiddles() {
  constexpr double kOne = 1 << kTwiddleBits;
  ComplexFrame twiddles{};
  for (int half = 1; half < kFrameSize; half *= 2) {
    for (int k = 0; k < half; ++k) {
      const double angle = pi * k / half;
      twiddles[half + k - 1] = {static_cast<int16_t>(kOne * std::cos(angle)),
                                static_cast<int16_t>(-kOne * std::sin(angle))};
    }
  }
  return twiddles;
}

void VocalInterpreter::Radix2FFT(ComplexFrame& values) const {
  Radix2BitReverse(values);
  for (int half = 1; half < kFrameSize; half *= 2) {
    for (int group = 0; group < kFrameSize; group += 2 * half) {
      for (int k = 0; k < half; ++k) {
        Butterfly(mTwiddles[half + k - 1], values[group + k], values[group + k + half]);
      }
    }
  }
}

VocalInterpreter::Spectrum VocalInterpreter::CalculateFrameFFT() const {
  ComplexFrame values;
  for (int i = 0; i < kFrameSize; ++i) values[i] = {mFrame[i], 0};
  Radix2FFT(values);
  Spectrum bins;
  std::copy_n(values.begin(), kNumBins, bins.begin());
  return bins;
}

SpeechAnalysis::Peaks VocalInterpreter::ConvertFFTToPeakMagnitude(const Spectrum& bins) {
  constexpr int kBinsPerBand = kNumBins / SpeechAnalysis::kNumBands;
  std::array<int, SpeechAnalysis::kNumBands> maxima{};
  for (int i = 0; i < kNumBins; ++i) {
    int& maximum = maxima[i / kBinsPerBand];
    maximum = std::max(maximum, ComplexMagnitude(bins[i]));
  }
  const int strongest = std::max(std::ranges::max(maxima), 1);
  SpeechAnalysis::Peaks peaks;
  std::ranges::transform(maxima, peaks.begin(), [strongest](int maximum) {
    return static_cast<uint8_t>(UINT8_MAX * maximum / strongest);
  });
  return peaks;
}

VocalInterpreter::Roughness VocalInterpreter::CalculateSequentialError(const Spectrum& bins) {
  float power = 0.0f;
  float change = 0.0f;
  for (int i = 0; i < kNumBins; ++i) {
    power += ComplexSqrMagnitude(bins[i]);
    if (i > 0) change += Wrap16(ComplexMagnitude(ComplexDiff(bins[i], bins[i - 1])));
  }
  power /= kNumBins;
  return {power == 0.0f ? 0.0f : change / (kNumBins - 1) / power, power};
}
