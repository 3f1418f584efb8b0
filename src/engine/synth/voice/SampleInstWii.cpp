#include "engine/synth/voice/SampleInstWii.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/synth/voice/ADSR.h"
#include "engine/synth/voice/SynthSample.h"

SampleInstWii::SampleInstWii(const SynthSample& sample) : mData(sample.GetSampleData()) {
  if (sample.GetIsLooped()) mLoopStart = sample.GetLoopStartSamp();
}

void SampleInstWii::StartImpl() {
  const int bytes = mData.SizeBytes();
  mVoice.emplace(mData.Data(), bytes);
  mVoice->SetFormat(mData.GetFormat());
  mVoice->SetStartByte(std::clamp(TruncateToInt(mStartProgress * bytes), 0, bytes - 1));
  if (mLoopStart) mVoice->SetLoopSamp(*mLoopStart);
  mVoice->SetSampleRate(mData.SampleRate());
  mVoice->SetPan(TotalPan());
  mVoice->SetSpeed(TotalSpeed());
  mVoice->SetVolume(TotalVolume());
  mVoice->SetADSR(ADSR());
  mVoice->Play();
}

void SampleInstWii::StopImpl() {
  mVoice->Stop();
  mVoice.reset();
}

void SampleInstWii::Pause(bool pause) {
  if (mVoice) mVoice->Pause(pause);
}

void SampleInstWii::SetFXCore(FXCore core) {
  if (mVoice) mVoice->SetFXCore(core);
}

void SampleInstWii::SetVolumeImpl(float ratio) {
  if (mVoice) mVoice->SetVolume(ratio);
}

void SampleInstWii::SetPanImpl(float pan) {
  if (mVoice) mVoice->SetPan(pan);
}

void SampleInstWii::SetSpeedImpl(float speed) {
  if (mVoice) mVoice->SetSpeed(speed);
}
