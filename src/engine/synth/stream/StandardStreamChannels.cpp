// The settings of the stream's channels.

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/synth/Fader.h"
#include "engine/synth/stream/StandardStream.h"
#include "engine/synth/stream/StreamReceiver.h"
#include "engine/synth/voice/Voice.h"

StandardStream::ChannelParams::ChannelParams() : parent(faders.AddLocal("_parent")) {
  faders.AddLocal(kDefaultFader);
}

int StandardStream::GetNumChanParams() const {
  return mReceivers.empty() ? kMaxChannels : GetNumChannels();
}

StandardStream::ChannelParams& StandardStream::Params(int channel) {
  return mParams[std::min<size_t>(channel, kMaxChannels)];
}

const StandardStream::ChannelParams& StandardStream::Params(int channel) const {
  return mParams[std::min<size_t>(channel, kMaxChannels)];
}

StreamReceiver* StandardStream::Receiver(int channel) const {
  return channel >= 0 && channel < GetNumChannels() ? mReceivers[channel].get() : nullptr;
}

void StandardStream::ApplyParams(int channel) {
  const ChannelParams& params = Params(channel);
  StreamReceiver& receiver = *Receiver(channel);
  receiver.SetPan(params.pan);
  UpdateSpeed(channel);
  receiver.SetADSR(params.adsr);
  receiver.SetFXCore(params.fxCore);
  receiver.SetPitchShift(params.pitchShift);
}

void StandardStream::SetVolume(int channel, float db) {
  ChannelFaders(channel).FindLocal(kDefaultFader)->SetVal(db);
}

void StandardStream::UpdateVolumes() {
  if (Faders().Dirty()) {
    const float db = Faders().GetVal();
    for (ChannelParams& params : mParams) params.parent->SetVal(db);
    Faders().ClearDirty();
  }

  const Voice::Batch batch;
  for (int channel = 0; channel < GetNumChannels(); ++channel) {
    FaderGroup& faders = ChannelFaders(channel);
    if (!faders.Dirty()) continue;
    Receiver(channel)->SetVolume(std::min(DbToRatio(faders.GetVal()), 1.0f));
    faders.ClearDirty();
  }
}

void StandardStream::SetPan(int channel, float pan) {
  Params(channel).pan = pan;
  if (StreamReceiver* receiver = Receiver(channel)) receiver->SetPan(pan);
}

void StandardStream::SetADSR(int channel, const ADSR& adsr) {
  Params(channel).adsr = adsr;
  if (StreamReceiver* receiver = Receiver(channel)) receiver->SetADSR(adsr);
}

void StandardStream::SetPitchShift(int channel, bool on) {
  Params(channel).pitchShift = on;
  if (StreamReceiver* receiver = Receiver(channel)) receiver->SetPitchShift(on);
}

void StandardStream::SetFX(int channel, bool on) {
  if (StreamReceiver* receiver = Receiver(channel)) receiver->SetFX(on);
}

bool StandardStream::GetFX(int channel) const {
  const StreamReceiver* receiver = Receiver(channel);
  return receiver && receiver->GetFX();
}

void StandardStream::SetSpeed(float speed) {
  const Voice::Batch batch;
  mClock.SetSpeed(speed);
  for (int channel = 0; channel < GetNumChannels(); ++channel) UpdateSpeed(channel);
}

void StandardStream::UpdateSpeed(int channel) {
  StreamReceiver* receiver = Receiver(channel);
  if (!receiver) return;
  const ChannelParams& params = Params(channel);
  receiver->SetSpeed(GetSpeed());
  if (params.slipEnabled) receiver->SetSlipSpeed(GetSpeed() * params.slipSpeed);
}

void StandardStream::SetSlipSpeed(int channel, float speed) {
  Params(channel).slipSpeed = speed;
  UpdateSpeed(channel);
}

void StandardStream::SetSlipOffset(int channel, float ms) {
  if (StreamReceiver* receiver = Receiver(channel)) receiver->SetSlipOffset(ms);
}

void StandardStream::SlipStop(int channel) {
  if (StreamReceiver* receiver = Receiver(channel)) receiver->SlipStop();
}

float StandardStream::GetSlipOffset(int channel) const {
  const StreamReceiver* receiver = Receiver(channel);
  return receiver ? receiver->GetSlipOffset() : 0.0f;
}

void StandardStream::AddVirtualChannels(int count) {
  if (mReceivers.empty()) mNumVirtualChannels += std::clamp(count, 0, kMaxChannels);
}

void StandardStream::RemapChannel(int source, int destination) {
  mChannelCopies.push_back({source, destination});
}
