#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "platform/gpu/GlName.h"
#include "platform/gpu/Types.h"

namespace platform::gpu {

/// Indexed triangles that stay with the device between frames. Changes reach the device when the
/// geometry is next drawn, so making them does not need the context.
class Geometry {
 public:
  /// The least box that holds the vertices.
  struct Bounds {
    std::array<float, 3> middle{};
    /// From the middle to each side.
    std::array<float, 3> reach{};
  };

  /// Resizes the vertices and gives them to the caller to write.
  std::span<Vertex> EditVertices(size_t count);
  /// Three indices for each triangle.
  void SetIndices(std::span<const uint16_t> indices);

  std::span<const Vertex> Vertices() const { return mVertices; }
  std::span<const uint16_t> Indices() const { return mIndices; }
  size_t NumTriangles() const { return mIndices.size() / 3; }

 private:
  friend class Device;

  /// False when there is nothing to draw, or an index lies beyond that many vertices.
  bool IsDrawable(size_t numVertices) const {
    return !mIndices.empty() && mHighestIndex < numVertices;
  }
  const Bounds& GetBounds();
  /// Binds the vertex array, uploading what has changed.
  void Bind();

  std::vector<Vertex> mVertices;
  std::vector<uint16_t> mIndices;
  uint16_t mHighestIndex = 0;
  /// Empty when the vertices have changed since they were measured.
  std::optional<Bounds> mBounds;
  bool mVerticesChanged = false;
  bool mIndicesChanged = false;
  GlName mArray;
  GlName mVertexBuffer;
  GlName mIndexBuffer;
};

/// Takes vertices that are drawn once. The device owns the only one.
class VertexStream {
 public:
  VertexStream();

  /// Binds the stream's vertex array and gives the index at which `vertices` start in it.
  int Append(std::span<const Vertex> vertices);
  /// Binds 32-bit indices that make two triangles of every four vertices.
  void BindQuadIndices(size_t numQuads);

 private:
  /// They are filled in turn, so that the device is done with one by the time it comes round again.
  struct Part {
    GlName array{GlName::Kind::kVertexArray};
    GlName buffer{GlName::Kind::kBuffer};
    size_t capacity = 0;
  };

  void TurnToNextPart();
  /// Makes room for so many vertices in the present part.
  void Grow(size_t numVertices);

  std::array<Part, 4> mParts;
  size_t mPart = 0;
  size_t mUsed = 0;  ///< Of the present part.
  GlName mQuadIndexBuffer{GlName::Kind::kBuffer};
  size_t mNumQuadsIndexed = 0;
};

}  // namespace platform::gpu
