#pragma once

#include <memory>
#include <span>

#include "engine/synth/voice/Voice.h"

/// Plays a microphone back to its singer, through a ring. The microphone and the sound card have
/// clocks of their own, so it steers the voice's speed to stay a steady distance behind the writer.
/// A MicWii owns it while its playback is on.
class MicMonitor {
 public:
  /// For a microphone that is read in every frame of the game.
  static constexpr float kMicLagMs = 15.625f;

  /// `lagMs` is the distance just before new samples come.
  MicMonitor(int sampleRate, bool fx, float lagMs = kMicLagMs);

  /// How much it is given before it starts to play.
  int GetStartFrames() const { return mStartFrames; }

  void SetFX(bool on) { mVoice.SetFX(on); }
  /// Once a frame, before AddData. The volume is an amplitude ratio.
  void Poll(float volume);
  void AddData(std::span<const int16_t> samples);
  /// Empties the ring, which would otherwise go on being played.
  void Silence();

 private:
  /// In bytes, from the least that can be heard upwards: a lag that is too short wraps to a long
  /// one.
  float MeasureLag();
  float SpeedFor(float lag) const;

  float GetMostAudibleLag() const { return 2 * mIdealLag - mLeastAudibleLag; }

  // In bytes.
  float mIdealLag;
  float mLeastAudibleLag;

  int mStartFrames;
  std::shared_ptr<platform::PcmRing> mRing;
  Voice mVoice;
  int mWriteFrame = 0;
  float mSpeed = 1.0f;
  float mUnwrappedLag = 0.0f;
  float mSmoothedLag;
};
