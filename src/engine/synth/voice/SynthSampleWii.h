#pragma once

#include "engine/synth/voice/SynthSample.h"

/// The sample that the mixer's voices play. The back end registers it as "SynthSample".
class SynthSampleWii : public SynthSample {
 public:
  static void Init();

  std::unique_ptr<SampleInst> NewInst() override;
  /// Counts two bytes to a frame, whatever the format.
  float LengthMs() const override;

  int GetNumBytes() const { return GetSampleData().SizeBytes(); }
  const SampleData::Block& GetData() const { return GetSampleData().Data(); }
};
