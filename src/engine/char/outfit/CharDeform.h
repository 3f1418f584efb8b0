#pragma once

#include <array>

#include "engine/math/Vector.h"
#include "engine/obj/ObjPtr.h"

class RndMesh;

/// Shapes a body for a weight and a height, each from 0 to 1, by blending five reference bodies:
/// the frames of the clip "deform" in the character's "deform_clips".
class CharDeform {
 public:
  /// The share of reference body `point` in the blend for weight x and height y. Outside the unit
  /// square every share is -1.
  static float Frame(int point, float x, float y);

  /// Fits the cuffs, poses the skeleton, reskins the meshes and measures the controllers again.
  /// Only what is drawn changes: the meshes get their arrays back, so deformations do not pile up.
  ///
  /// `deformedMeshes` is the character's record, from one call to the next, of the meshes that are
  /// drawn bent. Returns false, having done nothing, when the character has no reference bodies.
  static bool Apply(ObjectDir& character, float weight, float height,
                    ObjPtrList<RndMesh>& deformedMeshes, bool shapeChanged);

 private:
  /// Indices of points, the average body first.
  using Triangle = std::array<int, 3>;

  /// The weight and height of each reference body.
  static constexpr std::array<Vector2, 5> kPoints{{{0.5f, 0.5f}, {1, 1}, {1, 0}, {0, 1}, {0, 0}}};
  static constexpr std::array<Triangle, 4> kTriangles{{{0, 2, 1}, {0, 1, 3}, {0, 3, 4}, {0, 4, 2}}};

  static bool Contains(const Triangle& triangle, const Vector2& p);
  static std::array<float, 3> CornerWeights(const Triangle& triangle, const Vector2& p);
};
