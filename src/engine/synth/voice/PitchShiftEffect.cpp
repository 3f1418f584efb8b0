#include "engine/synth/voice/PitchShiftEffect.h"

#define ST_NO_EXCEPTION_HANDLING
#include <SoundTouch.h>

#include <algorithm>

namespace {

constexpr unsigned kDefaultSampleRate = 32000;
constexpr float kFullScale = 32768.0f;

// The library throws, or asks for huge buffers, far outside these.
constexpr float kLowestSampleRate = 1000.0f;
constexpr float kHighestSampleRate = 192000.0f;
constexpr float kLargestRatio = 16.0f;

}  // namespace

PitchShiftEffect::PitchShiftEffect() : mProcessor(std::make_unique<soundtouch::SoundTouch>()) {
  mProcessor->setSampleRate(kDefaultSampleRate);
  mProcessor->setSetting(SETTING_USE_AA_FILTER, 1);
}

PitchShiftEffect::~PitchShiftEffect() = default;

void PitchShiftEffect::SetParameter(Parameter parameter, float value) {
  if (parameter == kPitchRatio) {
    mWantedRatio = std::clamp(value, 1.0f / kLargestRatio, kLargestRatio);
  } else if (parameter == kSampleRate) {
    const float rate = std::clamp(value, kLowestSampleRate, kHighestSampleRate);
    mProcessor->setSampleRate(static_cast<unsigned>(rate));
  }
}

void PitchShiftEffect::Reset() {
  mBlocksFed = 0;
  mProcessor->clear();
}

void PitchShiftEffect::ApplyRatio() {
  if (mWantedRatio == mAppliedRatio) return;
  mAppliedRatio = mWantedRatio;
  if (mAppliedRatio == 1.0f) {
    Reset();
  } else {
    mProcessor->setPitch(mAppliedRatio);
  }
}

bool PitchShiftEffect::Process(std::span<const int16_t> in, std::span<int16_t> out, int channels) {
  mProcessor->setChannels(channels);
  ApplyRatio();
  if (mAppliedRatio == 1.0f) return false;

  mScratch.resize(in.size());
  for (size_t i = 0; i < in.size(); ++i) mScratch[i] = in[i] / kFullScale;
  mProcessor->putSamples(mScratch.data(), in.size() / channels);
  if (mBlocksFed < kPrimingBlocks) {
    ++mBlocksFed;
    return false;
  }

  mScratch.assign(out.size(), 0.0f);
  mProcessor->receiveSamples(mScratch.data(), out.size() / channels);
  for (size_t i = 0; i < out.size(); ++i) {
    out[i] =
        static_cast<int16_t>(std::clamp<float>(mScratch[i] * kFullScale, INT16_MIN, INT16_MAX));
  }
  return true;
}
