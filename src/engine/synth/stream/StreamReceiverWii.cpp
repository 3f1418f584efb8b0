#include "engine/synth/stream/StreamReceiverWii.h"

#include <cmath>

#include "engine/math/Scalar.h"
#include "platform/audio/PcmRing.h"

namespace {

std::unique_ptr<StreamReceiver> NewWiiReceiver(int blocks, int sampleRate, bool slip) {
  return std::make_unique<StreamReceiverWii>(sampleRate, blocks, slip);
}

}  // namespace

void StreamReceiverWii::Init() { SetFactory(NewWiiReceiver); }

StreamReceiverWii::StreamReceiverWii(int sampleRate, int blocks, bool slip)
    : StreamReceiver(blocks, slip),
      mSampleRate(sampleRate),
      mRing(std::make_shared<platform::PcmRing>(blocks * kBlockSamples)),
      mMainVoice(mRing, Voice::Buffering::kBorrow) {
  mMainVoice.SetLoopSamp(0);
  mMainVoice.SetSampleRate(sampleRate);
  if (slip) mMainVoice.SetVolume(0.0f);
}

void StreamReceiverWii::SetVolume(float ratio) {
  mVolume = ratio;
  if (Voice* voice = AudibleVoice()) voice->SetVolume(ratio);
}

void StreamReceiverWii::SetPan(float pan) {
  mPan = pan;
  if (Voice* voice = AudibleVoice()) voice->SetPan(pan);
}

void StreamReceiverWii::SetSpeed(float speed) {
  mSpeed = speed;
  mMainVoice.SetSpeed(speed);
}

void StreamReceiverWii::SetADSR(const ADSR& adsr) {
  mADSR = adsr;
  if (Voice* voice = AudibleVoice()) voice->SetADSR(adsr);
}

void StreamReceiverWii::SetFXCore(FXCore core) {
  mFXCore = core;
  if (Voice* voice = AudibleVoice()) voice->SetFXCore(core);
}

void StreamReceiverWii::SetFX(bool on) {
  mFX = on;
  if (Voice* voice = AudibleVoice()) voice->SetFX(on);
}

// A shift rewrites the samples ahead of the voice, so it waits until the ring has been filled.
void StreamReceiverWii::SetPitchShift(bool on) {
  mPitchShift = on;
  if (Voice* voice = AudibleVoice()) voice->SetPitchShift(voice->IsPlaying() ? PitchRatio() : 1);
}

// A bend is meant to be heard, so it has no part in this.
float StreamReceiverWii::PitchRatio() const {
  return mPitchShift && mSpeed > 0.0f ? 1.0f / mSpeed : 1.0f;
}

void StreamReceiverWii::SetSlipOffset(float ms) {
  const Voice::Batch batch;
  mSlipVoice.reset();
  mSlipVoice = std::make_unique<Voice>(mRing, Voice::Buffering::kCopy);
  mSlipVoice->SetLoopSamp(0);
  mSlipVoice->SetSampleRate(mSampleRate);
  mSlipVoice->SetFXCore(mFXCore);
  mSlipVoice->SetFX(mFX);
  mSlipVoice->SetVolume(mVolume);
  mSlipVoice->SetPan(mPan);
  mSlipVoice->SetSpeed(mSpeed);
  mSlipVoice->SetADSR(mADSR);

  mSlipVoice->InitRelativeTo(mMainVoice, TruncateToInt(ms / 1000.0f * mSampleRate));
  mSlipVoice->SetPitchShift(PitchRatio());
  mSlipVoice->Start();
  if (IsPaused()) mSlipVoice->Pause(true);
}

void StreamReceiverWii::SlipStop() { mSlipVoice.reset(); }

void StreamReceiverWii::SetSlipSpeed(float speed) {
  if (mSlipVoice) mSlipVoice->SetSpeed(speed);
}

float StreamReceiverWii::GetSlipOffset() const {
  if (!mSlipVoice) return 0.0f;
  const int halfRing = mRing->Frames() / 2;
  const int frames = mRing->Wrap(mSlipVoice->FramesAheadOf(mMainVoice) + halfRing) - halfRing;
  return 1000.0f * frames / mSampleRate;
}

void StreamReceiverWii::PlayImpl() {
  if (!IsSlip()) mMainVoice.SetPitchShift(PitchRatio());
  mMainVoice.Play();
}

void StreamReceiverWii::PauseImpl(bool pause) {
  mMainVoice.Pause(pause);
  if (mSlipVoice) mSlipVoice->Pause(pause);
}

StreamReceiver::PlayCursor StreamReceiverWii::GetPlayCursor() const {
  const platform::Mixer::Cursor cursor = mMainVoice.GetCursor();
  return {cursor.frame, static_cast<int>(std::lround(cursor.unheard))};
}

void StreamReceiverWii::SendImpl(std::span<const int16_t> samples, int block) {
  mRing->Write(block * kBlockSamples, samples);
  if (mSlipVoice) mSlipVoice->SyncBuffer(block * kBlockSamples, kBlockSamples);
}
