#pragma once

#include <optional>

#include "engine/synth/voice/SampleData.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/Voice.h"

class SynthSample;

/// Plays a sample's data, as it was when the instance was made, on a fresh voice at each start. It
/// may outlive the sample.
class SampleInstWii : public SampleInst {
 public:
  explicit SampleInstWii(const SynthSample& sample);

  bool IsPlaying() const override { return mVoice && mVoice->IsPlaying(); }
  void Pause(bool pause) override;
  /// Ignored: the banks are tuned to the default envelope.
  void SetADSR(const ADSR&) override {}
  void SetFXCore(FXCore core) override;
  float GetProgress() const override { return 1.0f; }
  void SetStartProgress(float progress) override { mStartProgress = progress; }

 private:
  void StartImpl() override;
  void StopImpl() override;
  void SetVolumeImpl(float ratio) override;
  void SetPanImpl(float pan) override;
  void SetSpeedImpl(float speed) override;

  SampleData mData;
  std::optional<int> mLoopStart;
  float mStartProgress = 0.0f;
  std::optional<Voice> mVoice;
};
