#include "game/vocals/analysis/PitchDetector.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// A Chebyshev low-pass with 1 dB of ripple, whose edge is at 1.09 kHz for input at 48 kHz.
constexpr IIR4PoleFilter::Coefficients kLowPassB{5.92147808e-06f, 2.36859123e-05f, 3.55288685e-05f,
                                                 2.36859123e-05f, 5.92147808e-06f};
constexpr IIR4PoleFilter::Coefficients kLowPassA{1.0f, -3.84449458f, 5.56418419f, -3.59266496f,
                                                 0.873081744f};

constexpr int kLowestHz = 65;
constexpr int kHighestHz = 1320;
constexpr float kQuietestLevel = 25.0f;

float HzToNote(float hz) { return 39.863136f * std::log10(hz) - 36.376316f; }

float Dot(const float* a, const float* b, int count) {
  return std::inner_product(a, a + count, b, 0.0f);
}

}  // namespace

float IIR4PoleFilter::FilterSlow(float x) {
  const float y = mB[0] * x + mState[0];
  for (int i = 1; i < 4; ++i) mState[i - 1] = mState[i] + mB[i] * x - mA[i] * y;
  mState[3] = mB[4] * x - mA[4] * y;
  return y;
}

PitchDetector::PitchDetector(int sampleRate) : mFilter(kLowPassB, kLowPassA) {
  SetSampleRate(sampleRate);
}

void PitchDetector::SetSampleRate(int sampleRate) {
  constexpr int kWindowMultiple = 16;
  if (std::exchange(mSampleRate, sampleRate) == sampleRate) return;
  mDecimation = sampleRate / kMinSampleRate;
  const int rate = sampleRate / mDecimation;
  mShortestLag = rate / kHighestHz;
  const int size =
      (2 * (rate / kLowestHz) + kWindowMultiple - 1) / kWindowMultiple * kWindowMultiple;
  for (std::vector<float>* values : {&mWindow, &mEnergy, &mCorrelation}) values->assign(size, 0.0f);
  mPhase = 0;
}

PitchDetector::Result PitchDetector::AnalyzeBlock(std::span<const int16_t> samples) {
  Consume(samples);
  const float level = std::sqrt(mEnergy.back()) / WindowSize();
  if (level < kQuietestLevel) return {.level = level};

  ShiftedDotProduct();
  const float period = RefinePeriod2(FindCCPeak());
  const int rate = mSampleRate / mDecimation;
  return {period > 0.0f ? HzToNote(rate / period) : 0.0f, level};
}

// The samples after the last one kept never reach the filter. The levels are tuned to that.
void PitchDetector::Consume(std::span<const int16_t> samples) {
  const int count = static_cast<int>(samples.size());
  const int first = (mDecimation - mPhase) % mDecimation;
  const int available = count > first ? (count - first - 1) / mDecimation + 1 : 0;
  const int kept = std::min(available, WindowSize());
  Slide(kept);

  int place = WindowSize() - kept;
  for (int i = (available - kept) * mDecimation; place < WindowSize(); ++i) {
    const float y = mFilter.FilterSlow(samples[i]);
    if ((i + mPhase) % mDecimation != 0) continue;
    mWindow[place] = y;
    mEnergy[place] = y * y + (place > 0 ? mEnergy[place - 1] : 0.0f);
    ++place;
  }
  mPhase = (count + mPhase) % mDecimation;
}

void PitchDetector::Slide(int count) {
  if (count == 0) return;
  const float energyGone = mEnergy[count - 1];
  for (int i = count; i < WindowSize(); ++i) {
    mWindow[i - count] = mWindow[i];
    mEnergy[i - count] = mEnergy[i] - energyGone;
  }
}

// The lags are the inner loop, so that it vectorises without reordering any sum.
void PitchDetector::ShiftedDotProduct() {
  const int half = HalfWindow();
  std::ranges::fill(mCorrelation, 0.0f);
  for (int i = 0; i < half; ++i) {
    const float x = mWindow[i];
    for (int lag = 0; lag < half; ++lag) mCorrelation[lag] += x * mWindow[i + lag];
  }
}

int PitchDetector::FindCCPeak() const {
  constexpr int kMaxCandidates = 10;
  constexpr float kCandidateLikeness = 0.75f;
  constexpr float kVoiceLikeness = 0.9f;
  // Every multiple of the period correlates too, so each doubling of the lag costs a factor of 1.2.
  constexpr float kLagExponent = -0.2630344f;

  const std::vector<float>& r = mCorrelation;
  float bestLikeness = 0.0f;
  float bestScore = 0.0f;
  int bestLag = 0;
  int candidates = 0;
  for (int lag = mShortestLag; lag < HalfWindow() - 1 && candidates < kMaxCandidates; ++lag) {
    if (r[lag] <= r[lag - 1] || r[lag] <= r[lag + 1]) continue;
    const float likeness = r[lag] / std::sqrt(mEnergy[HalfWindow() - 1] * EnergyAt(lag));
    if (!(likeness > kCandidateLikeness)) continue;
    ++candidates;
    bestLikeness = std::max(bestLikeness, likeness);
    const float score = likeness * std::pow(static_cast<float>(lag), kLagExponent);
    if (score > bestScore) {
      bestScore = score;
      bestLag = lag;
    }
  }
  return bestLikeness < kVoiceLikeness ? 0 : bestLag;
}

// Finds the blend of the halves at two neighbouring lags that is nearest to the first half.
float PitchDetector::RefinePeriod2(int lag) const {
  constexpr int kRounds = 2;
  constexpr float kMaxFraction = 3.0f;
  float fraction = 0.0f;
  for (int round = 0; round < kRounds && lag > 0; ++round) {
    const float here = EnergyAt(lag);
    const float cross = Dot(&mWindow[lag], &mWindow[lag + 1], HalfWindow());
    fraction = (here + mCorrelation[lag + 1] - cross - mCorrelation[lag]) /
               (here + EnergyAt(lag + 1) - 2.0f * cross);
    if (fraction >= 0.0f && fraction <= 1.0f) break;
    lag += fraction > 1.0f ? 1 : -1;
  }
  return std::abs(fraction) <= kMaxFraction ? std::max(lag + fraction, 0.0f) : 0.0f;
}
