#include "engine/synth/voice/SampleInst.h"

#include "engine/math/Scalar.h"
#include "engine/synth/sequence/FxSend.h"

void SampleInst::Start() {
  Stop();
  StartImpl();
}

void SampleInst::Stop() {
  if (IsPlaying()) StopImpl();
}

void SampleInst::SetVolume(float db) {
  mVolume = DbToRatio(db);
  SetVolumeImpl(TotalVolume());
}

void SampleInst::SetBankVolume(float db) {
  mBankVolume = DbToRatio(db);
  SetVolumeImpl(TotalVolume());
}

void SampleInst::SetPan(float pan) {
  mPan = pan;
  SetPanImpl(TotalPan());
}

void SampleInst::SetBankPan(float pan) {
  mBankPan = pan;
  SetPanImpl(TotalPan());
}

void SampleInst::SetSpeed(float speed) {
  mSpeed = speed;
  SetSpeedImpl(TotalSpeed());
}

void SampleInst::SetBankSpeed(float speed) {
  mBankSpeed = speed;
  SetSpeedImpl(TotalSpeed());
}

void SampleInst::SetSend(FxSend* send) { mSend = send; }
