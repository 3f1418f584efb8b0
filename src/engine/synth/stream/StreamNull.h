#pragma once

#include <deque>

#include "engine/synth/stream/Stream.h"
#include "engine/system/Timer.h"

/// The null synthesiser's stream: no sound and no end, only a clock that runs between Play and
/// Stop.
class StreamNull : public Stream {
 public:
  explicit StreamNull(float startMs);

  bool IsReady() const override { return true; }
  bool IsFinished() const override { return !mClock.Running(); }
  bool IsPlaying() const override { return mClock.Running(); }
  void Play() override { mClock.Start(); }
  void Stop() override { mClock.Stop(); }
  void Resync(float ms) override;
  float GetTime() const override { return mClock.Ms(); }
  void SetSpeed(float speed) override { mClock.SetSpeed(speed); }
  float GetSpeed() const override { return mClock.Speed(); }
  FaderGroup& ChannelFaders(int channel) override;

  using Stream::SetVolume;
  int GetNumChannels() const override { return 0; }
  int GetNumChanParams() const override { return 0; }
  void EnableReads(bool) override {}
  void SetJump(float, float, std::string_view = {}) override {}
  void ClearJump() override {}
  void SetVolume(int, float) override {}
  float GetVolume(int) const override { return 0.0f; }
  void SetPan(int, float) override {}
  float GetPan(int) const override { return 0.0f; }
  void SetFX(int, bool) override {}
  bool GetFX(int) const override { return false; }
  void SetFXCore(int, FXCore) override {}
  FXCore GetFXCore(int) const override { return kFXCoreNone; }
  void EnableSlipStreaming(int) override {}
  void SetSlipOffset(int, float) override {}
  void SlipStop(int) override {}
  float GetSlipOffset(int) const override { return 0.0f; }
  void SetSlipSpeed(int, float) override {}

 private:
  VarTimer mClock;
  /// One for each channel, and a last one that stands for every channel beyond.
  std::deque<FaderGroup> mChannelFaders;
};
