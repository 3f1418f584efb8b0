#pragma once

#include "engine/rnd/particles/RndParticleSys.h"

/// The particle system of the back end, which draws all its particles with one call.
class WiiParticleSys : public RndParticleSys {
 public:
  void DrawShowing() override;
};
