#pragma once

#include <span>
#include <vector>

#include "platform/gpu/GlName.h"
#include "platform/gpu/Types.h"

namespace platform::gpu {

/// Indexed triangles that stay with the device between frames. What is set waits here until it is
/// first drawn, so filling it does not need the context.
class Geometry {
 public:
  /// Room for `count` vertices that replace the present ones. The caller fills in all of them.
  std::span<Vertex> ReplaceVertices(size_t count);
  /// Three indices for each triangle.
  void SetIndices(std::span<const uint16_t> indices);

  size_t NumVertices() const { return mNumVertices; }
  size_t NumTriangles() const { return mNumIndices / 3; }

 private:
  friend class Device;

  /// False when there is nothing to draw or an index lies beyond the vertices.
  bool IsDrawable() const { return mNumIndices > 0 && mHighestIndex < mNumVertices; }
  /// Binds the vertex array, uploading whatever waits.
  void Bind();

  GlName mArray;
  GlName mVertexBuffer;
  GlName mIndexBuffer;
  std::vector<Vertex> mWaitingVertices;
  std::vector<uint16_t> mWaitingIndices;
  size_t mNumVertices = 0;
  size_t mNumIndices = 0;
  uint16_t mHighestIndex = 0;
  bool mVerticesUploaded = false;
  bool mIndicesUploaded = false;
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
  GlName mArray{GlName::Kind::kVertexArray};
  GlName mVertexBuffer{GlName::Kind::kBuffer};
  GlName mQuadIndexBuffer{GlName::Kind::kBuffer};
  size_t mCapacity = 0;
  size_t mUsed = 0;
  size_t mNumQuadsIndexed = 0;
};

}  // namespace platform::gpu
