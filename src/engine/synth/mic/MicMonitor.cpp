#include "engine/synth/mic/MicMonitor.h"

#include <cmath>

#include "platform/audio/PcmRing.h"

namespace {

// Distances in the ring, in bytes.
constexpr int kBytesPerFrame = sizeof(int16_t);
constexpr int kRingBytes = 0x6000;
constexpr float kLagIdeal = 1500;
constexpr float kLagDelta = 300;
constexpr float kLeastAudibleLag = kLagIdeal - 2 * kLagDelta;
constexpr float kMostAudibleLag = kLagIdeal + 2 * kLagDelta;

/// The same place in the ring, from `lowest` up to one ring more.
float WrapFrom(float lowest, float bytes) {
  return bytes - kRingBytes * std::floor((bytes - lowest) / kRingBytes);
}

}  // namespace

MicMonitor::MicMonitor(int sampleRate, bool fx)
    : mRing(std::make_shared<platform::PcmRing>(kRingBytes / kBytesPerFrame)),
      mVoice(mRing, Voice::Buffering::kBorrow),
      mSmoothedLag(kLagIdeal) {
  mVoice.SetFX(fx);
  mVoice.SetSampleRate(sampleRate);
  mVoice.SetLoopSamp(0);
  mVoice.SetPan(0.0f);
  mVoice.Init();
}

void MicMonitor::AddData(std::span<const int16_t> samples) {
  mRing->Write(mWriteFrame, samples);
  mWriteFrame = mRing->Wrap(mWriteFrame + samples.size());
  if (!mVoice.IsPlaying() && mWriteFrame >= kStartFrames) mVoice.Start();
}

void MicMonitor::Silence() { mRing->Clear(); }

void MicMonitor::Poll(float volume) {
  if (mVoice.IsPlaying()) {
    const float lag = MeasureLag();
    mSpeed = SpeedFor(lag);
    if (lag > kMostAudibleLag) volume = 0.0f;
  }
  mVoice.SetVolume(volume);
  mVoice.SetSpeed(mSpeed);
}

float MicMonitor::MeasureLag() {
  const float lag = static_cast<float>(mWriteFrame * kBytesPerFrame - mVoice.GetAddr());
  mUnwrappedLag = WrapFrom(mUnwrappedLag - kRingBytes / 2, lag);
  mSmoothedLag = 0.9f * mSmoothedLag + 0.1f * mUnwrappedLag;
  for (const float side : {1.0f, -1.0f}) {
    if (side * mUnwrappedLag > kRingBytes && side * mSmoothedLag > kRingBytes) {
      mUnwrappedLag -= side * kRingBytes;
      mSmoothedLag -= side * kRingBytes;
    }
  }
  return WrapFrom(kLeastAudibleLag, mSmoothedLag);
}

float MicMonitor::SpeedFor(float lag) const {
  const bool fast = mSpeed > 1.0f;
  if (lag > kMostAudibleLag) return fast ? 1.1f : 0.9f;
  if (lag > kLagIdeal + kLagDelta) return 1.001f;
  if (lag < kLagIdeal - kLagDelta) return 0.999f;
  return (fast ? lag < kLagIdeal : lag > kLagIdeal) ? 1.0f : mSpeed;
}
