#include "engine/synth/mic/MicMonitor.h"

#include <cmath>

#include "platform/audio/PcmRing.h"

namespace {

// Distances in the ring, in bytes.
constexpr int kBytesPerFrame = sizeof(int16_t);
constexpr int kRingBytes = 0x6000;

/// With less in hand, the voice might overtake the writer.
constexpr float kLeastAudibleMs = 9.375f;

// Shares of the ideal lag.
constexpr float kLagDelta = 0.2f;
/// What is read before the next samples come is on top.
constexpr float kStartLag = 1.366f;

/// The same place in the ring, from `lowest` up to one ring more.
float WrapFrom(float lowest, float bytes) {
  return bytes - kRingBytes * std::floor((bytes - lowest) / kRingBytes);
}

}  // namespace

MicMonitor::MicMonitor(int sampleRate, bool fx, float lagMs)
    : mIdealLag(lagMs * static_cast<float>(sampleRate * kBytesPerFrame) / 1000),
      mLeastAudibleLag(kLeastAudibleMs / lagMs * mIdealLag),
      mStartFrames(static_cast<int>(kStartLag * mIdealLag / kBytesPerFrame)),
      mRing(std::make_shared<platform::PcmRing>(kRingBytes / kBytesPerFrame)),
      mVoice(mRing, Voice::Buffering::kBorrow),
      mSmoothedLag(mIdealLag) {
  mVoice.SetFX(fx);
  mVoice.SetSampleRate(sampleRate);
  mVoice.SetLoopSamp(0);
  mVoice.SetPan(0.0f);
  mVoice.Init();
}

void MicMonitor::AddData(std::span<const int16_t> samples) {
  mRing->Write(mWriteFrame, samples);
  mWriteFrame = mRing->Wrap(mWriteFrame + samples.size());
  if (!mVoice.IsPlaying() && mWriteFrame >= mStartFrames) mVoice.Start();
}

void MicMonitor::Silence() { mRing->Clear(); }

void MicMonitor::Poll(float volume) {
  if (mVoice.IsPlaying()) {
    const float lag = MeasureLag();
    mSpeed = SpeedFor(lag);
    if (lag > GetMostAudibleLag()) volume = 0.0f;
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
  return WrapFrom(mLeastAudibleLag, mSmoothedLag);
}

float MicMonitor::SpeedFor(float lag) const {
  const bool fast = mSpeed > 1.0f;
  if (lag > GetMostAudibleLag()) return fast ? 1.1f : 0.9f;
  if (lag > (1 + kLagDelta) * mIdealLag) return 1.001f;
  if (lag < (1 - kLagDelta) * mIdealLag) return 0.999f;
  return (fast ? lag < mIdealLag : lag > mIdealLag) ? 1.0f : mSpeed;
}
