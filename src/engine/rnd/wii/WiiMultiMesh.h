#pragma once

#include "engine/rnd/mesh/RndMultiMesh.h"

/// The instanced mesh of the back end, which selects the material once and draws only its first
/// pass.
class WiiMultiMesh : public RndMultiMesh {
 public:
  void DrawShowing() override;
};
