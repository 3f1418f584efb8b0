#pragma once

// The meshes of spotlights. A cone runs from the origin along y, and a flat beam along -z. How
// bright a beam is, and how it fades, is in the colours of its vertices.

#include "engine/rnd/mesh/MeshGeometry.h"
#include "engine/world/lighting/Spotlight.h"

struct BeamShape {
  std::vector<MeshVert> verts;
  std::vector<MeshFace> faces;
  RndTransformable::Constraint constraint = RndTransformable::kNone;
};

/// The classic style: a cone or a strip with soft borders. An `alpha` below 0 leaves the brightness
/// to the shape.
BeamShape BuildShaft(const Spotlight::BeamDef& beam, float alpha);
/// The NG style, by the beam's shape.
BeamShape BuildNGShaft(const Spotlight::BeamDef& beam);
/// A white unit square about the origin, facing z.
BeamShape BuildBoard();
