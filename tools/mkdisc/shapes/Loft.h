#pragma once

#include <limits>
#include <vector>

#include "mkdisc/shapes/Shape.h"

namespace mkdisc {

/// A smooth skin over level ellipses: a limb, a trunk, or with `grow` the clothes on one.
struct Loft {
  struct Ring {
    Vector3 center;
    Vector2 radii;
  };

  std::vector<Ring> rings;  ///< From the top down.
  /// How far the skin stands off the rings. Where a grown loft is cut, a hem closes the gap.
  float grow = 0;
  // The heights at which it is cut.
  float top = std::numeric_limits<float>::max();
  float bottom = std::numeric_limits<float>::lowest();
};

/// Has `steps` rows of faces from each ring to the next. The sweep runs as a lathe's does, and v
/// runs down the whole height. Empty with fewer than two rings.
Shape MakeLoft(const Loft& loft, int steps, const Sweep& sweep);

}  // namespace mkdisc
