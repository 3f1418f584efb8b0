#include "engine/synth/voice/EnvelopeWii.h"

#include "engine/synth/voice/ADSR.h"

void EnvelopeWii::SetADSR(const ADSR& adsr) {
  mAttackMs = 1000.0f * adsr.attackRate;
  mReleaseMs = 1000.0f * adsr.releaseRate;
}

void EnvelopeWii::StartAttack() { StartPhase(false); }

void EnvelopeWii::StartRelease() {
  mReleaseLevel = GetValueAtOffset(0.0f);
  StartPhase(true);
}

void EnvelopeWii::StartPhase(bool releasing) {
  mReleasing = releasing;
  mTimer.Reset(0.0f);
  mTimer.Start();
}

float EnvelopeWii::GetValueAtOffset(float ms) const {
  const float t = mTimer.Ms() + ms;
  if (mReleasing) return t < mReleaseMs ? mReleaseLevel * (1.0f - t / mReleaseMs) : 0.0f;
  return t < mAttackMs ? t / mAttackMs : 1.0f;
}

float EnvelopeWii::RemainingMs() const {
  return (mReleasing ? mReleaseMs : mAttackMs) - mTimer.Ms();
}
