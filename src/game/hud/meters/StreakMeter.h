#pragma once

#include "engine/rnd/scene/RndDir.h"

/// Shows a player's multiplier and the way to the next one. It lives in a track's scene.
class StreakMeter : public RndDir {
 public:
  OBJ_CLASS_NAME("StreakMeterDir")

  void Reset();
  void SetMultiplier(int multiplier);
  void SetDuviMultiplier(int multiplier);
  void SetMaxMultiplier(int multiplier);
  void SetCombined(bool combined);
  void BreakStreak();
  void GlowBlue();
  void Overdrive();
  void EndOverdrive();
  void SetWipe(float frame);
  void SetPitch(float degrees);
};
