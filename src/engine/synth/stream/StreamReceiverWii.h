#pragma once

#include <memory>

#include "engine/synth/stream/StreamReceiver.h"
#include "engine/synth/voice/ADSR.h"
#include "engine/synth/voice/Voice.h"

/// The stream receiver that plays through the mixer's voices. The main voice keeps time; in a slip
/// receiver it is silent, and a slip voice that plays a copy of the ring comes and goes.
class StreamReceiverWii : public StreamReceiver {
 public:
  /// Makes StreamReceiver::New build this class.
  static void Init();

  StreamReceiverWii(int sampleRate, int blocks, bool slip);

  void SetVolume(float ratio) override;
  void SetPan(float pan) override;
  void SetSpeed(float speed) override;
  void SetADSR(const ADSR& adsr) override;
  void SetFXCore(FXCore core) override;
  void SetFX(bool on) override;
  bool GetFX() const override { return mFX; }
  void SetPitchShift(bool on) override;

  void SetSlipOffset(float ms) override;
  void SlipStop() override;
  void SetSlipSpeed(float speed) override;
  float GetSlipOffset() const override;

 private:
  void PlayImpl() override;
  void PauseImpl(bool pause) override;
  PlayCursor GetPlayCursor() const override;
  void SendImpl(std::span<const int16_t> samples, int block) override;

  /// What brings the part back to its own pitch at the stream's speed.
  float PitchRatio() const;
  /// Null for a slip receiver without a slip voice.
  Voice* AudibleVoice() { return IsSlip() ? mSlipVoice.get() : &mMainVoice; }

  const int mSampleRate;
  std::shared_ptr<platform::PcmRing> mRing;
  Voice mMainVoice;
  std::unique_ptr<Voice> mSlipVoice;

  // Kept for the next slip voice.
  float mVolume = 1.0f;
  float mPan = 0.0f;
  float mSpeed = 1.0f;
  ADSR mADSR;
  FXCore mFXCore = kFXCoreNone;
  bool mFX = false;
  bool mPitchShift = false;
};
