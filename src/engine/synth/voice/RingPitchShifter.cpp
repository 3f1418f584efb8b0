#include "engine/synth/voice/RingPitchShifter.h"

#include <algorithm>
#include <array>

#include "platform/audio/PcmRing.h"

RingPitchShifter::RingPitchShifter(const platform::PcmRing& source, platform::PcmRing& output,
                                   int sampleRate, float ratio, int cursor)
    : mSource(source), mOutput(output), mRatio(ratio) {
  mEffect.SetParameter(PitchShiftEffect::kSampleRate, static_cast<float>(sampleRate));
  mEffect.SetParameter(PitchShiftEffect::kPitchRatio, ratio);
  RestartAt(cursor);
}

void RingPitchShifter::RestartAt(int cursor) {
  mEffect.Reset();
  mReadFrame = cursor;
}

bool RingPitchShifter::ShiftBlock(int cursor) {
  // The effect's own delay, and about a fifth of a second for slow frames.
  constexpr int kLeadFrames = (PitchShiftEffect::kPrimingBlocks + 10) * kBlockFrames;
  const int lead = std::min(kLeadFrames, mSource.Frames() / 2);
  if (lead <= kBlockFrames) return false;

  // A lead that reading cannot have made means that the cursor has overtaken us.
  const int ahead = mSource.Wrap(mReadFrame - cursor);
  if (ahead >= lead + kBlockFrames) {
    RestartAt(cursor);
  } else if (ahead >= lead) {
    return false;
  }

  std::array<int16_t, kBlockFrames> block;
  mSource.Read(mReadFrame, block);
  if (mEffect.Process(block, block, 1)) {
    mOutput.Write(mReadFrame - PitchShiftEffect::kPrimingBlocks * kBlockFrames, block);
  }
  mReadFrame = mSource.Wrap(mReadFrame + kBlockFrames);
  return true;
}
