#pragma once

#include "engine/synth/voice/PitchShiftEffect.h"

namespace platform {
class PcmRing;
}

/// Runs a little ahead of a voice that plays a ring, and replaces what the voice is about to play
/// by the same stretch at another pitch. Owned by the Voice.
class RingPitchShifter {
 public:
  /// The two rings are of one size, and may be the same ring.
  RingPitchShifter(const platform::PcmRing& source, platform::PcmRing& output, int sampleRate,
                   float ratio, int cursor);

  float Ratio() const { return mRatio; }

  /// Shifts one block, unless it is far enough ahead of the cursor; answers whether it did.
  bool ShiftBlock(int cursor);

 private:
  static constexpr int kBlockFrames = 1024;

  void RestartAt(int cursor);

  const platform::PcmRing& mSource;
  platform::PcmRing& mOutput;
  PitchShiftEffect mEffect;
  float mRatio;
  int mReadFrame = 0;
};
