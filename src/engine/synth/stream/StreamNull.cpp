#include "engine/synth/stream/StreamNull.h"

StreamNull::StreamNull(float startMs) {
  mClock.Reset(startMs);
  for (int i = 0; i <= kMaxChannels; ++i) mChannelFaders.emplace_back(nullptr);
}

void StreamNull::Resync(float ms) {
  mClock.Stop();
  mClock.Reset(ms);
}

FaderGroup& StreamNull::ChannelFaders(int channel) {
  return channel >= 0 && channel < kMaxChannels ? mChannelFaders[channel] : mChannelFaders.back();
}
