#pragma once

#include <span>

#include "engine/rnd/mesh/RndMultiMesh.h"

/// The instanced mesh of the back end, which selects the material once and draws only its first
/// pass. All instances of a mesh with few faces are drawn at once.
class WiiMultiMesh : public RndMultiMesh {
 public:
  void DrawShowing() override;

 private:
  /// From the mesh's space to the device's view space.
  std::span<const Transform> PlaceInstances(const RndMat& mat) const;
};
