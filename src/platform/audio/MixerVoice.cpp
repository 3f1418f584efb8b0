#include "platform/audio/MixerVoice.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "platform/audio/PcmRing.h"

namespace platform {
namespace {

constexpr int kFractionBits = 32;
constexpr double kFixedOne = 0x1p32;
constexpr float kFullScale = 32768.0f;

using Float4 = float __attribute__((vector_size(16)));

constexpr int kPhaseBits = 10;

/// Catmull-Rom weights of the four frames around each position between two frames.
constexpr auto kSplineWeights = [] {
  std::array<std::array<float, 4>, 1 << kPhaseBits> weights{};
  for (size_t phase = 0; phase < weights.size(); ++phase) {
    const float t = static_cast<float>(phase) / weights.size();
    weights[phase] = {((-0.5f * t + 1.0f) * t - 0.5f) * t, (1.5f * t - 2.5f) * t * t + 1.0f,
                      ((-1.5f * t + 2.0f) * t + 0.5f) * t, (0.5f * t - 0.5f) * t * t};
  }
  return weights;
}();

Float4 Load4(const float* values) {
  Float4 result;
  std::memcpy(&result, values, sizeof result);
  return result;
}

/// Lane i of the result is the sum of the lanes of argument i.
Float4 SumEach(Float4 a, Float4 b, Float4 c, Float4 d) {
  const Float4 ab =
      __builtin_shufflevector(a, b, 0, 4, 1, 5) + __builtin_shufflevector(a, b, 2, 6, 3, 7);
  const Float4 cd =
      __builtin_shufflevector(c, d, 0, 4, 1, 5) + __builtin_shufflevector(c, d, 2, 6, 3, 7);
  return __builtin_shufflevector(ab, cd, 0, 1, 4, 5) + __builtin_shufflevector(ab, cd, 2, 3, 6, 7);
}

float LevelToRatio(int tenthsOfDb) {
  return tenthsOfDb <= VoiceMix::kOff ? 0.0f : std::pow(10.0f, tenthsOfDb / 200.0f);
}

void Accumulate(const MonoBlock& __restrict source, float fromGain, float toGain,
                MonoBlock& __restrict sum) {
  if (fromGain == 0.0f && toGain == 0.0f) return;
  if (fromGain == toGain) {
    for (int i = 0; i < kBlockFrames; ++i) sum[i] += source[i] * toGain;
    return;
  }
  const float slope = (toGain - fromGain) / kBlockFrames;
  for (int i = 0; i < kBlockFrames; ++i) sum[i] += source[i] * (fromGain + slope * i);
}

}  // namespace

void MixerVoice::Load(const Sound& sound) {
  mSound = sound;
  mReader = SoundReader(sound);
  mFrame = sound.start;
  mFraction = 0;
  mRunning = false;
  mPrimed = false;
  mEnded = false;
  mRunFrames = 0;
}

void MixerVoice::Follow(const MixerVoice& leader, int offsetFrames) {
  const PcmRing* const* ring = std::get_if<const PcmRing*>(&mSound.data);
  if (!ring) return;
  Sound moved = mSound;
  moved.start = (*ring)->Wrap(int64_t{leader.mFrame} + offsetFrames);
  Load(moved.Clamped());
  mFraction = leader.mFraction;
}

void MixerVoice::SetRunning(bool running) {
  if (running != mRunning) mRunFrames = 0;
  mRunning = running && !mEnded;
}

void MixerVoice::SetRate(double framesPerSecond) {
  const double step = framesPerSecond > 0.0 ? framesPerSecond / kOutputRate : 0.0;
  mStep = static_cast<uint64_t>(std::llround(std::min<double>(step, kMaxStep) * kFixedOne));
}

void MixerVoice::SetMix(const VoiceMix& mix) {
  const float toRight = std::clamp(static_cast<float>(mix.pan) / VoiceMix::kPanRight, 0.0f, 1.0f);
  const float level = LevelToRatio(mix.fader) / kFullScale;
  constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;
  const Gain direct{level * std::sin((1.0f - toRight) * kQuarterTurn),
                    level * std::sin(toRight * kQuarterTurn)};
  mTargetGains[0] = direct;
  for (int bus = 0; bus < kNumEffectBuses; ++bus) {
    const float send = LevelToRatio(mix.sends[bus]);
    mTargetGains[1 + bus] = {direct.left * send, direct.right * send};
  }
}

void MixerVoice::RampInput(float from, float to, int frames) {
  mInputRampFrames = std::max(frames, 0);
  mInput = frames > 0 ? from : to;
  mInputSlope = frames > 0 ? (to - from) / frames : 0.0f;
}

void MixerVoice::MixInto(MixTargets& targets) {
  if (!mRunning) return;
  if (mRunFrames == 0) mGains = mTargetGains;
  if (!mPrimed) {
    mWindow[0] = 0.0f;
    mReader.Read(std::span(mWindow).subspan(1));
    mPrimed = true;
  }

  const uint64_t travel = mFraction + mStep * kBlockFrames;
  const int frames = static_cast<int>(travel >> kFractionBits);
  std::array<float, kWindowFrames + kMaxStep * kBlockFrames> source;
  std::copy(mWindow.begin(), mWindow.end(), source.begin());
  mReader.Read(std::span(source).subspan(kWindowFrames, frames));

  if (mGains != Gains{} || mTargetGains != Gains{} || mInputRampFrames > 0) {
    MonoBlock block;
    Resample(source.data(), block);
    ApplyInput(block);
    for (size_t i = 0; i < targets.size(); ++i) {
      Accumulate(block, mGains[i].left, mTargetGains[i].left, targets[i].left);
      Accumulate(block, mGains[i].right, mTargetGains[i].right, targets[i].right);
    }
    mGains = mTargetGains;
  }

  std::copy_n(source.begin() + frames, kWindowFrames, mWindow.begin());
  mFraction = static_cast<uint32_t>(travel);
  Advance(frames);
}

void MixerVoice::Resample(const float* source, MonoBlock& output) const {
  uint64_t position = mFraction;
  const auto nextTerms = [&position, source, step = mStep] {
    const uint32_t phase = static_cast<uint32_t>(position) >> (kFractionBits - kPhaseBits);
    const Float4 terms =
        Load4(source + (position >> kFractionBits)) * Load4(kSplineWeights[phase].data());
    position += step;
    return terms;
  };
  for (int i = 0; i < kBlockFrames; i += 4) {
    const Float4 terms[] = {nextTerms(), nextTerms(), nextTerms(), nextTerms()};
    const Float4 samples = SumEach(terms[0], terms[1], terms[2], terms[3]);
    std::memcpy(&output[i], &samples, sizeof samples);
  }
}

void MixerVoice::ApplyInput(MonoBlock& block) {
  if (mInputRampFrames == 0 && mInput == 1.0f) return;
  const int ramp = std::min(mInputRampFrames, kBlockFrames);
  for (int i = 0; i < kBlockFrames; ++i) block[i] *= mInput + mInputSlope * std::min(i, ramp);
  mInput += mInputSlope * ramp;
  mInputRampFrames -= ramp;
}

void MixerVoice::Advance(int frames) {
  mRunFrames = std::min(mRunFrames + kBlockFrames, kOutputRate);
  const int beyondEnd = frames - (mSound.end - mFrame);
  if (beyondEnd < 0) {
    mFrame += frames;
  } else if (mSound.loop != Sound::kNoLoop) {
    mFrame = mSound.loop + beyondEnd % (mSound.end - mSound.loop);
  } else {
    mFrame = mSound.end;
    mEnded = true;
    SetRunning(false);
  }
}

VoiceStatus MixerVoice::Status() const {
  return {mFrame, static_cast<float>(mStep / kFixedOne), mRunFrames, mEnded};
}

}  // namespace platform
