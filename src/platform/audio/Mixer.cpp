#include "platform/audio/Mixer.h"

#include <algorithm>
#include <cmath>

#include "platform/audio/Effects.h"
#include "platform/audio/MixerCore.h"
#include "platform/audio/SoundCard.h"
#include "platform/machine/Clock.h"

namespace platform {
namespace {

constexpr double kBlockNanos =
    static_cast<double>(Clock::kNanosPerSecond) * kBlockFrames / kOutputRate;

/// Output frames from the start of the block being heard to the end of the last one mixed. It is
/// negative while the card is late in asking.
double UnheardOutput(const MixerStatus& status) {
  // A card that stops asking altogether must stop the song too.
  constexpr double kLatest = -8.0 * kBlockFrames;
  const double blocksHeard = std::floor((Clock::Nanos() - status.originNanos) / kBlockNanos);
  return std::max(status.framesMixed - blocksHeard * kBlockFrames, kLatest);
}

}  // namespace

Mixer::Batch::Batch(Mixer& mixer) : mMixer(mixer) { ++mMixer.mOpenBatches; }

Mixer::Batch::~Batch() {
  --mMixer.mOpenBatches;
  mMixer.Flush();
}

Mixer::Mixer()
    : mCore(std::make_unique<MixerCore>()), mNextBurstNanos(static_cast<double>(Clock::Nanos())) {}

Mixer::~Mixer() = default;

bool Mixer::OpenSoundCard() {
  if (!mSoundCard) mSoundCard = SoundCard::Open(*mCore);
  mNextSoundCardTry = Clock::Nanos() + SoundCard::kRetryNanos;
  return mSoundCard != nullptr;
}

void Mixer::SetPump(Pump pump) { mPump = std::move(pump); }

void Mixer::Poll() {
  Flush();
  if (!mSoundCard && mNextSoundCardTry && Clock::Nanos() >= *mNextSoundCardTry) OpenSoundCard();
  mSoundCard ? mSoundCard->Poll() : PumpDueBlocks();
  const uint64_t done = mCore->Status().commandsDone;
  std::erase_if(mRetired, [done](const Retired& retired) { return retired.unusedAt <= done; });
}

void Mixer::PumpDueBlocks() {
  const double now = static_cast<double>(Clock::Nanos());
  while (mNextBurstNanos < now) {
    for (int i = 0; i < mPump.burstBlocks; ++i) {
      const StereoBlock& block = mCore->Render(std::llround(mNextBurstNanos));
      if (mPump.listener) mPump.listener(block);
    }
    mNextBurstNanos += mPump.burstBlocks * kBlockNanos / mPump.pace;
  }
}

std::optional<int> Mixer::AcquireVoice() {
  for (int voice = 0; voice < kMaxVoices; ++voice) {
    if (mSlots[voice].acquired) continue;
    mSlots[voice].acquired = true;
    return voice;
  }
  return std::nullopt;
}

void Mixer::ReleaseVoice(int voice) {
  Send({voice, MixerCommand::Reset{}});
  Retire(std::move(mSlots[voice].owner));
  mSlots[voice] = {.placedAt = mCommandsMade};
}

void Mixer::Load(int voice, const Sound& sound, std::shared_ptr<const void> owner) {
  const Sound clamped = sound.Clamped();
  Send({voice, clamped});
  Retire(std::move(mSlots[voice].owner));
  mSlots[voice] = {.acquired = true,
                   .owner = std::move(owner),
                   .placedAt = mCommandsMade,
                   .startFrame = clamped.start};
}

void Mixer::Follow(int voice, int leader, int offsetFrames) {
  Send({voice, MixerCommand::Follow{leader, offsetFrames}});
  mSlots[voice].placedAt = mCommandsMade;
}

void Mixer::SetRunning(int voice, bool running) {
  mSlots[voice].running = running;
  Send({voice, MixerCommand::Run{running}});
}

void Mixer::SetRate(int voice, double framesPerSecond) {
  Send({voice, MixerCommand::Rate{framesPerSecond}});
}

void Mixer::SetMix(int voice, const VoiceMix& mix) { Send({voice, mix}); }

void Mixer::RampInput(int voice, float from, float to, float ms) {
  constexpr float kLongestMs = 3'600'000.0f;
  const float frames = ms > 0.0f ? std::min(ms, kLongestMs) * kOutputRate / 1000.0f : 0.0f;
  Send({voice, MixerCommand::InputRamp{from, to, static_cast<int>(frames)}});
}

bool Mixer::IsRunning(int voice) {
  const MixerStatus& status = mCore->Status();
  const Slot& slot = mSlots[voice];
  return slot.running && (status.commandsDone < slot.placedAt || !status.voices[voice].ended);
}

Mixer::Cursor Mixer::GetCursor(int voice) {
  const MixerStatus& status = mCore->Status();
  if (status.commandsDone < mSlots[voice].placedAt) return {mSlots[voice].startFrame};
  const VoiceStatus& state = status.voices[voice];
  if (state.runFrames == 0) return {state.frame};
  const double unheard = std::min<double>(UnheardOutput(status), state.runFrames);
  return {state.frame, static_cast<float>(unheard) * state.step};
}

int Mixer::Distance(int voice, int other) {
  const MixerStatus& status = mCore->Status();
  return FrameOf(voice, status) - FrameOf(other, status);
}

int Mixer::FrameOf(int voice, const MixerStatus& status) const {
  const Slot& slot = mSlots[voice];
  return status.commandsDone < slot.placedAt ? slot.startFrame : status.voices[voice].frame;
}

void Mixer::SetEffect(int bus, std::unique_ptr<Effect> effect) {
  Send({bus, effect.get()});
  Retire(std::move(mEffects[bus]));
  mEffects[bus] = std::move(effect);
}

void Mixer::SetMono(bool on) { Send({0, MixerCommand::Mono{on}}); }

void Mixer::Send(const MixerCommand& command) {
  mUnsent.push_back(command);
  ++mCommandsMade;
  Flush();
}

void Mixer::Flush() {
  if (mOpenBatches > 0 || mUnsent.empty()) return;
  mUnsent.erase(mUnsent.begin(), mUnsent.begin() + mCore->Submit(mUnsent));
}

void Mixer::Retire(std::shared_ptr<const void> owner) {
  if (owner) mRetired.push_back({mCommandsMade, std::move(owner)});
}

}  // namespace platform
