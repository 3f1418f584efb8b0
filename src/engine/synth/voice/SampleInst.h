#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/synth/FXCore.h"

class FxSend;
struct ADSR;

/// One playing of a sample, owned by whoever asked the sample for it. Its level, pan and speed each
/// combine two values: the bank's, set once, and its own, which may change as it plays.
class SampleInst : public Vtn::Object {
 public:
  /// From the beginning, even if it is playing.
  void Start();
  void Stop();
  /// True while paused, too.
  virtual bool IsPlaying() const = 0;
  virtual void Pause(bool pause) = 0;

  void SetVolume(float db);
  void SetBankVolume(float db);
  void SetPan(float pan);
  void SetBankPan(float pan);
  void SetSpeed(float speed);
  void SetBankSpeed(float speed);
  /// Only holds on to it, since sends process no sound.
  void SetSend(FxSend* send);

  virtual void SetADSR(const ADSR& adsr) = 0;
  virtual void SetFXCore(FXCore core) = 0;
  virtual float GetProgress() const { return 0.0f; }
  /// Where the next Start begins, from 0 to 1.
  virtual void SetStartProgress(float) {}

 protected:
  /// The combined values. The volume is an amplitude ratio.
  float TotalVolume() const { return mVolume * mBankVolume; }
  float TotalPan() const { return mPan + mBankPan; }
  float TotalSpeed() const { return mSpeed * mBankSpeed; }

  virtual void StartImpl() = 0;
  virtual void StopImpl() = 0;
  virtual void SetVolumeImpl(float ratio) = 0;
  virtual void SetPanImpl(float pan) = 0;
  virtual void SetSpeedImpl(float speed) = 0;

 private:
  float mVolume = 1.0f;
  float mBankVolume = 1.0f;
  float mPan = 0.0f;
  float mBankPan = 0.0f;
  float mSpeed = 1.0f;
  float mBankSpeed = 1.0f;
  ObjPtr<FxSend> mSend{this};
};
