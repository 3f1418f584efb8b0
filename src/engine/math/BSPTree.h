#pragma once

/// A solid described by a tree of planes, for collision. The mesh that it stands for owns it.

#include <memory>
#include <vector>

#include "engine/math/Geometry.h"

/// No tree, built or read, is deeper than this, so walking one cannot exhaust the stack.
inline constexpr int kBSPDepthLimit = 1024;

struct BSPNode {
  Plane plane;
  std::unique_ptr<BSPNode> front;  ///< null: empty space
  std::unique_ptr<BSPNode> back;   ///< behind or on the plane; null: solid
};

/// A convex piece of the solid's surface.
struct BSPFace {
  Plane plane;  ///< unit normal, facing out; all zero for a face without area
  std::vector<Vector3> outline;

  /// The corners run counter-clockwise as seen from outside.
  void Set(const Vector3& a, const Vector3& b, const Vector3& c);
};

/// The limits and tolerances of building, which the "math" configuration can change.
struct BSPParams {
  float posTolerance = 0.001f;  ///< a point this near to a plane is on it
  float dirTolerance = 0.985f;  ///< least cosine between normals that face the same way
  int maxDepth = 256;
  int maxCandidates = 40;   ///< faces tried as the dividing plane of each node
  float checkScale = 1.1f;  ///< how far the solid may reach, as a multiple of the mesh's box
};

extern BSPParams gBSPParams;

/// Builds the tree of a closed surface, to stand at `depth` in the whole. No faces give no tree.
/// Fails, leaving no tree, when it would be too deep.
bool MakeBSPTree(std::unique_ptr<BSPNode>& tree, std::vector<BSPFace> faces, int depth);

/// False when the solid leaks out of the mesh's box, as that of an open surface does.
bool CheckBSPTree(const BSPNode* tree, const Box& box);

void NumNodes(const BSPNode* tree, int& count, int& depth);

/// True when the point is in the solid or on its surface. A null tree holds nothing.
bool Intersect(const Vector3& point, const BSPNode* tree);

/// On a hit, t is the fraction at which the segment first enters the solid (0 if it starts
/// inside), and `plane` is the surface there.
bool Intersect(const Segment& segment, const BSPNode* tree, float& t, Plane& plane);
