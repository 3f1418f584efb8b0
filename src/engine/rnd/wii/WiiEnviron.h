#pragma once

#include "engine/rnd/scene/RndEnviron.h"

/// The environment of the back end. It lights with its first point light alone, if that is showing,
/// and otherwise with up to three directional lights.
class WiiEnviron : public RndEnviron {
 public:
  void Select(const Vector3* position) override;
  void UpdateLights();
};
