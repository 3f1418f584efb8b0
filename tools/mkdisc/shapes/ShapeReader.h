#pragma once

#include "mkdisc/scene/FieldValues.h"
#include "mkdisc/shapes/Shape.h"

namespace mkdisc {

/// The shape that `(kind size... (option value...) ...)` describes; see docs/data-formats.md.
/// Mistakes are script errors.
Shape ReadShape(DataArray* source);

/// The hook of "Mesh.shape": sets the mesh's vertices, faces and patches.
void SetMeshShape(ComputedField& field);

}  // namespace mkdisc
