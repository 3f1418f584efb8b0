#pragma once

/// Joins triangles into strips. Whoever needs strips makes a Striper, and may reuse it.

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

struct STRIPERCREATE {
  std::span<const uint16_t> indices;  ///< three to a face; copied by Init
  bool oneSided = true;               ///< every face must keep its winding
};

struct STRIPERRESULT {
  std::vector<uint32_t> lengths;  ///< the number of indices in each strip
  std::vector<uint16_t> indices;  ///< the strips, one after another
};

/// Strips start in the order of the faces and are not joined to each other. Each face is in exactly
/// one; the first of a strip has its corners in order, and the winding alternates from there.
class Striper {
 public:
  /// False when the indices do not make whole faces.
  bool Init(const STRIPERCREATE& create);
  void Compute(STRIPERRESULT& result);

 private:
  /// An edge as a face runs along it.
  struct Edge {
    uint32_t ends;
    uint32_t face;
    uint16_t opposite;

    auto operator<=>(const Edge&) const = default;
  };

  struct Strip {
    std::vector<uint16_t> indices;
    std::vector<uint32_t> faces;
  };

  uint16_t Corner(uint32_t face, int corner) const { return mIndices[face * 3 + corner % 3]; }
  Strip LongestStripFrom(uint32_t face);
  Strip Grow(uint32_t face, int firstCorner);
  std::optional<Edge> NextFace(const Strip& strip) const;
  std::optional<Edge> FreeFaceAlong(uint16_t from, uint16_t to) const;

  std::vector<uint16_t> mIndices;
  std::vector<Edge> mEdges;  ///< sorted
  std::vector<bool> mTaken;  ///< by face
  bool mOneSided = true;
};
