#include "platform/audio/MixerCore.h"

#include <algorithm>
#include <cmath>

#include "platform/audio/Effects.h"
#include "platform/machine/Clock.h"

namespace platform {
namespace {

template <class... Handlers>
struct Overloaded : Handlers... {
  using Handlers::operator()...;
};
template <class... Handlers>
Overloaded(Handlers...) -> Overloaded<Handlers...>;

bool Clips(const MonoBlock& block) {
  int count = 0;
  for (const float sample : block) count += std::abs(sample) > 1.0f;
  return count > 0;
}

}  // namespace

const StereoBlock& MixerCore::Render(int64_t nanos) {
  const uint64_t commandsDone = mCommands.Drain([this](const MixerCommand& c) { Apply(c); });

  mTargets = {};
  for (MixerVoice& voice : mVoices) voice.MixInto(mTargets);
  RunEffects();
  if (mMono) MergeSides(mTargets[0]);
  Limit(mTargets[0]);

  TrackPace(nanos);
  mFramesMixed += kBlockFrames;
  PublishStatus(commandsDone);
  return mTargets[0];
}

void MixerCore::Apply(const MixerCommand& command) {
  MixerVoice& voice = mVoices[command.target];
  std::visit(Overloaded{
                 [&](MixerCommand::Reset) { voice = MixerVoice(); },
                 [&](const Sound& sound) { voice.Load(sound); },
                 [&](MixerCommand::Follow c) { voice.Follow(mVoices[c.leader], c.offsetFrames); },
                 [&](MixerCommand::Run c) { voice.SetRunning(c.running); },
                 [&](MixerCommand::Rate c) { voice.SetRate(c.framesPerSecond); },
                 [&](const VoiceMix& mix) { voice.SetMix(mix); },
                 [&](MixerCommand::InputRamp c) { voice.RampInput(c.from, c.to, c.frames); },
                 [&](Effect* effect) { mEffects[command.target] = effect; },
                 [&](MixerCommand::Mono c) { mMono = c.on; },
             },
             command.change);
}

void MixerCore::RunEffects() {
  StereoBlock& output = mTargets[0];
  for (int bus = 0; bus < kNumEffectBuses; ++bus) {
    if (!mEffects[bus]) continue;
    StereoBlock& wet = mTargets[1 + bus];
    mEffects[bus]->Process(wet);
    for (int i = 0; i < kBlockFrames; ++i) {
      output.left[i] += wet.left[i];
      output.right[i] += wet.right[i];
    }
  }
}

void MixerCore::MergeSides(StereoBlock& output) {
  for (int i = 0; i < kBlockFrames; ++i) {
    output.left[i] = output.right[i] = (output.left[i] + output.right[i]) / 2;
  }
}

// A mix that would clip is turned down at once and comes back slowly. Any other is left untouched.
void MixerCore::Limit(StereoBlock& output) {
  constexpr float kRecoveryPerFrame = 2.0f / kOutputRate;
  if (mLimiterGain == 1.0f && !Clips(output.left) && !Clips(output.right)) return;
  for (int i = 0; i < kBlockFrames; ++i) {
    const float peak = std::max({std::abs(output.left[i]), std::abs(output.right[i]), 1.0f});
    mLimiterGain = std::min(mLimiterGain + kRecoveryPerFrame, 1.0f / peak);
    output.left[i] *= mLimiterGain;
    output.right[i] *= mLimiterGain;
  }
}

void MixerCore::TrackPace(int64_t nanos) {
  constexpr double kSmoothingBlocks = 64.0;
  // A larger error is no unevenness: the output was interrupted.
  constexpr double kBreakNanos = 100.0 * Clock::kNanosPerMilli;

  const double mixedNanos =
      static_cast<double>(mFramesMixed) * Clock::kNanosPerSecond / kOutputRate;
  const double error = static_cast<double>(nanos) - mixedNanos - mOriginNanos;
  const bool restart = mFramesMixed == 0 || std::abs(error) > kBreakNanos;
  mOriginNanos += restart ? error : error / kSmoothingBlocks;
}

void MixerCore::PublishStatus(uint64_t commandsDone) {
  MixerStatus& status = mStatus.Draft();
  status.commandsDone = commandsDone;
  status.framesMixed = mFramesMixed;
  status.originNanos = mOriginNanos;
  for (int i = 0; i < kMaxVoices; ++i) status.voices[i] = mVoices[i].Status();
  mStatus.Publish();
}

}  // namespace platform
