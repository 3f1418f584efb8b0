#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "game/vocals/analysis/SpeechAnalysis.h"

struct ComplexSample {
  int16_t re = 0;
  int16_t im = 0;
};

/// Keeps the last 256 samples of a voice at a low rate, and gives their spectrum. A MurvoMic owns
/// it.
///
/// Its results are compared with stored ones, so its integer arithmetic must stay exactly as it is,
/// down to the places where 16 bits overflow.
class VocalInterpreter {
 public:
  static constexpr int kFrameSize = 256;
  static constexpr int kNumBins = kFrameSize / 2;
  static constexpr int kNumTaps = 12;
  using Spectrum = std::array<ComplexSample, kNumBins>;
  using Taps = std::array<int16_t, kNumTaps>;

  struct Roughness {
    float change = 0.0f;  ///< The mean difference between neighbouring bins, over the power.
    float power = 0.0f;
  };

  /// In units of 1/4096.
  static Taps MakeLowpassFIRFilter(int cutoffHz, int sampleRate);
  static SpeechAnalysis::Peaks ConvertFFTToPeakMagnitude(const Spectrum& bins);
  static Roughness CalculateSequentialError(const Spectrum& bins);

  /// The input's rate is at least the target.
  VocalInterpreter(int inRate, int targetRate);

  /// Makes the frame that ends with these new samples.
  void AnalyzeFrame(std::span<const int16_t> samples);
  /// The frame's transform, divided by its size.
  Spectrum CalculateFrameFFT() const;

 private:
  using Frame = std::array<int16_t, kFrameSize>;
  using ComplexFrame = std::array<ComplexSample, kFrameSize>;

  static ComplexFrame Radix2Twiddles();
  void Radix2FFT(ComplexFrame& values) const;
  void DownSampleInto(Frame& frame, std::span<const int16_t> samples) const;

  int mDecimation;
  Taps mTaps;
  ComplexFrame mTwiddles = Radix2Twiddles();
  Frame mHistory{};
  Frame mFrame{};  ///< The history, emphasised and tapered.
};
