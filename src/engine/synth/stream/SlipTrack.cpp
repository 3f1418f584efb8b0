#include "engine/synth/stream/SlipTrack.h"

#include "engine/synth/stream/Stream.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataArray.h"

SlipTrack::SlipTrack(Stream* stream, int channel) : mChannels{channel} { Init(stream); }

void SlipTrack::Init(Stream* stream) {
  mStream = stream;
  mEndMs = kNoEnd;
  mOn = false;
  mMaxSlipMs = SystemConfig("synth", "iop", "max_slip")->Float(1);
  for (const int channel : mChannels) mStream->EnableSlipStreaming(channel);
}

void SlipTrack::Poll() {
  if (mEndMs == kNoEnd || mStream->GetTime() <= mEndMs) return;
  VolumeOff();
  mEndMs = kNoEnd;
}

void SlipTrack::PlayChunk(float startMs, float endMs) {
  mEndMs = endMs + (mStream->GetTime() - startMs);
  VolumeOn(startMs);
}

void SlipTrack::ForceOn() {
  mEndMs = kNoEnd;
  VolumeOn(mStream->GetTime());
}

void SlipTrack::VolumeOn(float ms) {
  SetOffset(ms - mStream->GetTime());
  mOn = true;
}

void SlipTrack::VolumeOff() {
  mOn = false;
  for (const int channel : mChannels) mStream->SlipStop(channel);
}

void SlipTrack::SetOffset(float ms) {
  for (const int channel : mChannels) mStream->SetSlipOffset(channel, ms);
}

float SlipTrack::GetCurrentOffset() const { return mStream->GetSlipOffset(mChannels.front()); }

void SlipTrack::SetSpeed(float speed) {
  for (const int channel : mChannels) mStream->SetSlipSpeed(channel, speed);
}
