#pragma once

#include "engine/rnd/scene/RndDir.h"

/// The gauge of a player's band energy. It lives in a track's scene.
class DuviPowerMeter : public RndDir {
 public:
  OBJ_CLASS_NAME("DuviPowerMeterDir")

  void Reset();
  /// `state` is "none", "ready" or "deploying".
  void SetEnergy(float energy, Symbol state, Symbol instrument);
  void EnergyAdded();
  void SetNoOverdrive();
};
