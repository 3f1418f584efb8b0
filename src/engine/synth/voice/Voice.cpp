#include "engine/synth/voice/Voice.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/synth/voice/AdpcmHeader.h"
#include "engine/synth/voice/RingPitchShifter.h"
#include "platform/audio/PcmRing.h"
#include "platform/audio/Sound.h"

namespace {

using platform::VoiceMix;

constinit platform::Mixer* sMixer = nullptr;
/// By the mixer's voice number.
constinit std::array<Voice*, platform::kMaxVoices> gVoices{};

/// Folds the circle of pans onto the line between the two speakers, -1 to 1.
float FoldPan(float pan) {
  constexpr float kBehind = 4.0f;
  const float turned = std::isfinite(pan) ? std::remainder(pan, 2 * kBehind) : 0.0f;
  return std::copysign(std::min({std::abs(turned), kBehind - std::abs(turned), 1.0f}), turned);
}

std::array<int, platform::kNumEffectBuses> SendLevels(bool on, FXCore core) {
  constexpr int kOff = VoiceMix::kOff;
  constexpr int kFull = -1;
  constexpr int kHalfPower = -30;
  if (!on) return {kOff, kOff, kOff};
  if (core == kFXCoreNone) return {kFull, kOff, kOff};
  if (core == kFXCore2) return {kHalfPower, kOff, kFull};
  return {kHalfPower, kFull, kOff};
}

}  // namespace

Voice::Batch::Batch() {
  if (sMixer) mBatch.emplace(*sMixer);
}

void Voice::SetMixer(platform::Mixer* mixer) {
  for (Voice* voice : gVoices) {
    if (voice) voice->Release();
  }
  sMixer = mixer;
}

void Voice::SynthPollAll() {
  bool timeForPitch = true;
  for (Voice* voice : gVoices) {
    if (!voice) continue;
    voice->Poll();
    if (timeForPitch) timeForPitch = voice->ShiftPitch();
  }
}

void Voice::PauseAll(bool pause) {
  const Batch batch;
  for (Voice* voice : gVoices) {
    if (voice) voice->PauseNested(pause);
  }
}

void Voice::PauseNested(bool pause) {
  const bool acts = pause ? IsPlaying() && !IsPaused() : mSkippedPauses == 0;
  if (acts) {
    Pause(pause);
  } else {
    mSkippedPauses += pause ? 1 : -1;
  }
}

Voice::Voice(SampleData::Block data, int bytes) : mData(std::move(data)), mDataBytes(bytes) {
  Acquire();
}

Voice::Voice(std::shared_ptr<platform::PcmRing> ring, Buffering buffering)
    : mSourceRing(std::move(ring)), mRing(mSourceRing) {
  Acquire();
  if (mHandle && buffering == Buffering::kCopy) {
    mRing = std::make_shared<platform::PcmRing>(mSourceRing->Frames());
    SyncBuffer(0, mRing->Frames());
  }
}

Voice::~Voice() { Release(); }

void Voice::Acquire() {
  if (sMixer) mHandle = sMixer->AcquireVoice();
  if (mHandle) gVoices[*mHandle] = this;
}

void Voice::Release() {
  if (!mHandle) return;
  gVoices[*mHandle] = nullptr;
  sMixer->ReleaseVoice(*mHandle);
  mHandle.reset();
}

platform::Sound Voice::MakeSound() const {
  if (mRing) return {.data = mRing.get(), .start = mStartFrame, .loop = mLoopFrame};

  const std::span<const uint8_t> bytes(mData.get(), mData ? mDataBytes : 0);
  switch (mFormat) {
    case SampleData::kBigEndianPcm:
      return {
          .data = platform::Sound::BigEndianPcm{bytes}, .start = mStartFrame, .loop = mLoopFrame};
    case SampleData::kAdaptivePcm:
      return ReadAdpcmSound(bytes);
    default:
      return {};
  }
}

void Voice::Init() {
  if (!mHandle) return;
  mState = State::kReady;
  sMixer->Load(*mHandle, MakeSound(), mRing ? std::shared_ptr<const void>(mRing) : mData);
  UpdateRate();
  UpdateMix();
}

void Voice::InitRelativeTo(const Voice& leader, int offsetFrames) {
  // The leader moves on before the mixer hears of this, so only the mixer can place us exactly.
  mStartFrame = mRing->Wrap(int64_t{leader.GetCursor().frame} + offsetFrames);
  Init();
  if (mHandle && leader.mHandle) sMixer->Follow(*mHandle, *leader.mHandle, offsetFrames);
}

void Voice::Start() {
  if (!mHandle) return;
  mState = State::kPlaying;
  mEnvelope.StartAttack();
  UpdateEnv();
  sMixer->SetRunning(*mHandle, true);
}

void Voice::Play() {
  Init();
  Start();
}

void Voice::Pause(bool pause) {
  if (!mHandle || (mState != State::kPlaying && mState != State::kPaused)) return;
  mState = pause ? State::kPaused : State::kPlaying;
  sMixer->SetRunning(*mHandle, !pause);
  if (pause) {
    mEnvelope.Pause();
  } else {
    mEnvelope.Resume();
  }
}

void Voice::Stop() {
  if (!mHandle || mState == State::kReady || mState == State::kStopping) return;
  mState = State::kStopping;
  sMixer->SetRunning(*mHandle, false);
  mEnvelope.StartRelease();
}

bool Voice::IsPlaying() const { return mHandle && (IsPaused() || sMixer->IsRunning(*mHandle)); }

void Voice::Poll() {
  if (mState != State::kPlaying && mState != State::kStopping) return;
  if (!sMixer->IsRunning(*mHandle) || mEnvelope.IsDone()) mState = State::kDone;
}

void Voice::SetVolume(float ratio) {
  const int fader =
      static_cast<int>(10.0f * RatioToDb(ratio > 0.0f ? std::min(ratio, 1.0f) : 0.0f));
  if (std::exchange(mMix.fader, fader) != fader) UpdateMix();
}

void Voice::SetPan(float pan) {
  const int position = static_cast<int>((FoldPan(pan) + 1.0f) * (VoiceMix::kPanRight / 2.0f));
  if (std::exchange(mMix.pan, position) != position) UpdateMix();
}

void Voice::SetFX(bool on) {
  mFX = on;
  UpdateMix();
}

void Voice::SetFXCore(FXCore core) {
  mFXCore = core;
  UpdateMix();
}

void Voice::SetSpeed(float speed) {
  if (std::exchange(mSpeed, speed) != speed) UpdateRate();
}

void Voice::SetSampleRate(int rate) {
  mSampleRate = rate;
  UpdateRate();
}

void Voice::SetADSR(const ADSR& adsr) {
  mEnvelope.SetADSR(adsr);
  if (mHandle && mState == State::kPlaying) UpdateEnv();
}

void Voice::UpdateRate() {
  if (mHandle) sMixer->SetRate(*mHandle, static_cast<double>(mSampleRate) * mSpeed);
}

void Voice::UpdateMix() {
  mMix.sends = SendLevels(mFX, mFXCore);
  if (mHandle) sMixer->SetMix(*mHandle, mMix);
}

// The mixer is handed the rest of the attack as one ramp. It is read a little ahead, so that a very
// short attack leaves the start of a drum hit whole.
void Voice::UpdateEnv() {
  constexpr float kLookAheadMs = 3.0f;
  sMixer->RampInput(*mHandle, mEnvelope.GetValueAtOffset(kLookAheadMs), 1.0f,
                    mEnvelope.RemainingMs() - kLookAheadMs);
}

void Voice::SetPitchShift(float ratio) {
  constexpr float kInaudibleShift = 0.002f;
  if (!mHandle || !mRing || std::abs(ratio - 1.0f) <= kInaudibleShift) {
    mPitchShifter.reset();
  } else if (!mPitchShifter || mPitchShifter->Ratio() != ratio) {
    const int cursor = GetCursor().frame;
    mPitchShifter =
        std::make_unique<RingPitchShifter>(*mSourceRing, *mRing, mSampleRate, ratio, cursor);
    while (mPitchShifter->ShiftBlock(cursor)) {
    }
  }
}

/// Answers false after a block so slow that all other shifting should wait for the next frame.
bool Voice::ShiftPitch() {
  constexpr float kSlowBlockMs = 2.0f;
  if (!mPitchShifter) return true;
  const int cursor = GetCursor().frame;
  Timer timer;
  for (timer.Start(); mPitchShifter->ShiftBlock(cursor); timer.Restart()) {
    if (timer.Ms() > kSlowBlockMs) return false;
  }
  return true;
}

void Voice::SyncBuffer(int frame, int frames) {
  if (mRing != mSourceRing) mRing->CopyFrom(*mSourceRing, frame, frames);
}

platform::Mixer::Cursor Voice::GetCursor() const {
  if (!mHandle || mState == State::kReady) return {mStartFrame};
  return sMixer->GetCursor(*mHandle);
}

int Voice::FramesAheadOf(const Voice& other) const {
  return mHandle && other.mHandle ? sMixer->Distance(*mHandle, *other.mHandle) : 0;
}
