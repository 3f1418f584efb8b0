#pragma once

#include "engine/system/Timer.h"

struct ADSR;

/// A voice's level over time: a straight attack from silence and a straight release to it.
/// A member of its Voice.
class EnvelopeWii {
 public:
  void SetADSR(const ADSR& adsr);

  void StartAttack();
  void StartRelease();
  void Pause() { mTimer.Stop(); }
  void Resume() { mTimer.Start(); }

  /// The amplitude ratio that many milliseconds from now.
  float GetValueAtOffset(float ms) const;
  /// Milliseconds until the level stops changing; negative once it has.
  float RemainingMs() const;
  bool IsDone() const { return mReleasing && RemainingMs() < 0.0f; }

 private:
  void StartPhase(bool releasing);

  VarTimer mTimer;  ///< Since the phase began.
  float mAttackMs = 5.0f;
  float mReleaseMs = 5.0f;
  float mReleaseLevel = 0.0f;
  bool mReleasing = false;
};
