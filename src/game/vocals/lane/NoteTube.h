#pragma once

// The shape of a note tube: a line through x, which is time, and z, which is pitch.

#include <span>

#include "engine/math/Vector.h"

/// Whether an edge of a tube that is `width` from its middle to either edge runs backwards in x.
bool CheckOverlap(std::span<const Vector3> points, float width);

/// Straightens and lengthens a tube that folds over itself, but only so far.
void FixupNoteTube(std::span<Vector3> points, float width);
