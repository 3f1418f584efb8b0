#include "platform/audio/Effects.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace platform {
namespace {

constexpr float kFramesPerMs = kOutputRate / 1000.0f;
constexpr float kMaxFeedback = 0.95f;

/// Also turns a NaN into the lower limit.
float Limit(float value, float low, float high) {
  return value > low ? std::min(value, high) : low;
}

class DelayLine {
 public:
  explicit DelayLine(float frames) : mSamples(std::max<size_t>(std::lround(frames), 1)) {}

  size_t Frames() const { return mSamples.size(); }
  /// What was written Frames() writes ago.
  float Oldest() const { return mSamples[mNext]; }

  /// What was written between 1 and Frames() - 1 writes ago.
  float Tap(float frames) const {
    const size_t whole = static_cast<size_t>(frames);
    return std::lerp(Ago(whole), Ago(whole + 1), frames - whole);
  }

  void Write(float sample) {
    // A tail left to decay would end in denormal numbers, which are very slow.
    constexpr float kInaudible = 1e-10f;
    mSamples[mNext] = std::abs(sample) < kInaudible ? 0.0f : sample;
    if (++mNext == Frames()) mNext = 0;
  }

 private:
  float Ago(size_t frames) const {
    return mSamples[mNext >= frames ? mNext - frames : mNext + Frames() - frames];
  }

  std::vector<float> mSamples;
  size_t mNext = 0;
};

/// One side of the reverb: damped comb filters side by side, then all-pass filters in a row.
class ReverbChannel {
 public:
  ReverbChannel(const ReverbSettings& settings, int detuneFrames)
      : mPreDelay(Limit(settings.preDelay, 0.0f, 1.0f) * kOutputRate),
        mDamping(0.8f * Limit(settings.damping, 0.0f, 1.0f)),
        mDiffusion(0.3f + 0.4f * Limit(settings.coloration, 0.0f, 1.0f)) {
    const float decayFrames = Limit(settings.time, 0.01f, 30.0f) * kOutputRate;
    for (const int length : kCombFrames) {
      const float frames = static_cast<float>(length + detuneFrames);
      mCombs.push_back({DelayLine(frames), std::pow(0.001f, frames / decayFrames)});
    }
    for (const int length : kAllPassFrames) mAllPasses.emplace_back(length + detuneFrames);
  }

  float Process(float input) {
    const float delayed = mPreDelay.Oldest();
    mPreDelay.Write(input);

    float sample = 0.0f;
    for (Comb& comb : mCombs) {
      const float echo = comb.line.Oldest();
      comb.line.Write(delayed + comb.feedback * (echo + mDamping * 0.5f * (comb.last - echo)));
      comb.last = echo;
      sample += echo;
    }
    sample /= std::size(kCombFrames);

    for (DelayLine& line : mAllPasses) {
      const float stored = sample + mDiffusion * line.Oldest();
      sample = line.Oldest() - mDiffusion * stored;
      line.Write(stored);
    }
    return sample;
  }

 private:
  /// Primes, so that the echoes seldom coincide.
  static constexpr int kCombFrames[] = {1237, 1381, 1511, 1663, 1801, 1973};
  static constexpr int kAllPassFrames[] = {499, 257, 113};

  struct Comb {
    DelayLine line;
    float feedback = 0.0f;
    float last = 0.0f;
  };

  DelayLine mPreDelay;
  std::vector<Comb> mCombs;
  std::vector<DelayLine> mAllPasses;
  float mDamping;
  float mDiffusion;
};

class Reverb : public Effect {
 public:
  explicit Reverb(const ReverbSettings& settings)
      : mLeft(settings, 0),
        mRight(settings, kStereoDetuneFrames),
        mLeak(0.5f * Limit(settings.crosstalk, 0.0f, 1.0f)),
        mVolume(Limit(settings.volume, 0.0f, 1.0f)) {}

  void Process(StereoBlock& bus) override {
    for (int i = 0; i < kBlockFrames; ++i) {
      const float leak = mLeak * (bus.right[i] - bus.left[i]);
      bus.left[i] = mVolume * mLeft.Process(bus.left[i] + leak);
      bus.right[i] = mVolume * mRight.Process(bus.right[i] - leak);
    }
  }

 private:
  static constexpr int kStereoDetuneFrames = 30;

  ReverbChannel mLeft;
  ReverbChannel mRight;
  float mLeak;
  float mVolume;
};

class Delay : public Effect {
 public:
  explicit Delay(const DelaySettings& settings)
      : mLeft(Limit(settings.delayMs, 0.0f, kMaxDelayMs) * kFramesPerMs),
        mRight(mLeft),
        mFeedback(Limit(settings.feedback, 0.0f, kMaxFeedback)),
        mVolume(Limit(settings.volume, 0.0f, 1.0f)) {}

  void Process(StereoBlock& bus) override {
    Echo(bus.left, mLeft);
    Echo(bus.right, mRight);
  }

 private:
  static constexpr float kMaxDelayMs = 5000.0f;

  void Echo(MonoBlock& block, DelayLine& line) const {
    for (float& sample : block) {
      const float echo = line.Oldest();
      line.Write(sample + mFeedback * echo);
      sample = mVolume * echo;
    }
  }

  DelayLine mLeft;
  DelayLine mRight;
  float mFeedback;
  float mVolume;
};

class Chorus : public Effect {
 public:
  explicit Chorus(const ChorusSettings& settings)
      : mDelay(Limit(settings.delayMs * kFramesPerMs, 1.0f, kMaxDelayMs * kFramesPerMs)),
        mSwing(Limit(settings.swingMs * kFramesPerMs, 0.0f, mDelay - 1.0f)),
        mPhaseStep(kTurn * Limit(settings.rateHz, 0.0f, kMaxRateHz) / kOutputRate),
        mFeedback(Limit(settings.feedback, 0.0f, kMaxFeedback)),
        mLeft(mDelay + mSwing + 2.0f),
        mRight(mLeft) {}

  void Process(StereoBlock& bus) override {
    for (int i = 0; i < kBlockFrames; ++i) {
      bus.left[i] = Sweep(bus.left[i], std::sin(mPhase), mLeft);
      bus.right[i] = Sweep(bus.right[i], std::cos(mPhase), mRight);
      mPhase += mPhaseStep;
      if (mPhase >= kTurn) mPhase -= kTurn;
    }
  }

 private:
  static constexpr float kTurn = 2 * std::numbers::pi_v<float>;
  static constexpr float kMaxDelayMs = 100.0f;
  static constexpr float kMaxRateHz = 20.0f;

  float Sweep(float input, float swing, DelayLine& line) const {
    const float echo = line.Tap(mDelay + mSwing * swing);
    line.Write(input + mFeedback * echo);
    // Keeps the loudness the same whatever the feedback.
    return echo * std::sqrt(1.0f - mFeedback * mFeedback);
  }

  float mDelay;  ///< In frames, as is the swing.
  float mSwing;
  float mPhaseStep;
  float mFeedback;
  float mPhase = 0.0f;
  DelayLine mLeft;
  DelayLine mRight;
};

}  // namespace

std::unique_ptr<Effect> MakeEffect(const ReverbSettings& settings) {
  return std::make_unique<Reverb>(settings);
}

std::unique_ptr<Effect> MakeEffect(const DelaySettings& settings) {
  return std::make_unique<Delay>(settings);
}

std::unique_ptr<Effect> MakeEffect(const ChorusSettings& settings) {
  return std::make_unique<Chorus>(settings);
}

}  // namespace platform
