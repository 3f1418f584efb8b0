#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

/// A recursive filter of the fourth order, in transposed direct form II.
class IIR4PoleFilter {
 public:
  using Coefficients = std::array<float, 5>;

  /// a[0] is taken to be 1.
  IIR4PoleFilter(const Coefficients& b, const Coefficients& a) : mB(b), mA(a) {}

  float FilterSlow(float x);

 private:
  Coefficients mB;
  Coefficients mA;
  std::array<float, 4> mState{};
};

/// Finds the note that is being sung, from 65 Hz to about 1300 Hz, by autocorrelation over the last
/// 32 ms of low-passed and decimated input. A MurvoMic owns it.
class PitchDetector {
 public:
  /// The least rate that it takes, and about the one that it decimates to.
  static constexpr int kMinSampleRate = 6000;

  struct Result {
    float note = 0.0f;   ///< On the MIDI scale, where 69 is 440 Hz. 0 when there is no pitch.
    float level = 0.0f;  ///< A loud voice reaches about 500.
  };

  explicit PitchDetector(int sampleRate);

  /// A new rate empties the window.
  void SetSampleRate(int sampleRate);
  /// Takes any number of new samples, and analyses the window that ends with them.
  Result AnalyzeBlock(std::span<const int16_t> samples);

 private:
  int WindowSize() const { return static_cast<int>(mWindow.size()); }
  int HalfWindow() const { return WindowSize() / 2; }
  /// Of the half window that starts at `lag`, which is at least 1.
  float EnergyAt(int lag) const { return mEnergy[lag + HalfWindow() - 1] - mEnergy[lag - 1]; }

  void Consume(std::span<const int16_t> samples);
  void Slide(int count);
  void ShiftedDotProduct();
  /// The lag of the voice's period, or 0.
  int FindCCPeak() const;
  /// To a fraction of a sample; 0 when that does not settle.
  float RefinePeriod2(int lag) const;

  IIR4PoleFilter mFilter;
  int mSampleRate = 0;
  int mDecimation = 1;
  int mShortestLag = 0;
  int mPhase = 0;  ///< Input samples since the last one that was kept.
  std::vector<float> mWindow;
  std::vector<float> mEnergy;       ///< The running sum of the window's squares.
  std::vector<float> mCorrelation;  ///< Of the window's first half with the half at each lag.
};
