#include "platform/gpu/Geometry.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>
#include <cstddef>
#include <utility>

namespace platform::gpu {
namespace {

constexpr size_t kMinStreamVertices = 1 << 16;
constexpr size_t kMinIndexedQuads = 1 << 12;

/// Tells the bound vertex array how to read the bound buffer. The order is the vertex shader's.
void DescribeVertices() {
  struct Attribute {
    GLint size;
    GLenum type;
    size_t offset;
  };
  constexpr Attribute kAttributes[] = {{3, GL_FLOAT, offsetof(Vertex, position)},
                                       {3, GL_FLOAT, offsetof(Vertex, normal)},
                                       {2, GL_FLOAT, offsetof(Vertex, uv)},
                                       {4, GL_UNSIGNED_BYTE, offsetof(Vertex, color)}};
  for (GLuint location = 0; const auto& [size, type, offset] : kAttributes) {
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location++, size, type, type != GL_FLOAT, sizeof(Vertex),
                          reinterpret_cast<const void*>(offset));
  }
}

/// Data that is uploaded a second time is taken to change often, and keeps its memory.
template <class T>
void Upload(GLenum target, const GlName& buffer, std::vector<T>& waiting, bool& uploadedBefore) {
  if (waiting.empty()) return;
  glBindBuffer(target, buffer.Get());
  glBufferData(target, static_cast<GLsizeiptr>(waiting.size() * sizeof(T)), waiting.data(),
               uploadedBefore ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
  waiting.clear();
  if (!uploadedBefore) waiting.shrink_to_fit();
  uploadedBefore = true;
}

}  // namespace

std::span<Vertex> Geometry::ReplaceVertices(size_t count) {
  mNumVertices = count;
  mWaitingVertices.resize(count);
  return mWaitingVertices;
}

void Geometry::SetIndices(std::span<const uint16_t> indices) {
  mNumIndices = indices.size();
  mHighestIndex = indices.empty() ? 0 : std::ranges::max(indices);
  mWaitingIndices.assign(indices.begin(), indices.end());
}

void Geometry::Bind() {
  if (mArray) {
    glBindVertexArray(mArray.Get());
  } else {
    mArray = GlName(GlName::Kind::kVertexArray);
    mVertexBuffer = GlName(GlName::Kind::kBuffer);
    mIndexBuffer = GlName(GlName::Kind::kBuffer);
    glBindVertexArray(mArray.Get());
    glBindBuffer(GL_ARRAY_BUFFER, mVertexBuffer.Get());
    DescribeVertices();
  }
  Upload(GL_ARRAY_BUFFER, mVertexBuffer, mWaitingVertices, mVerticesUploaded);
  Upload(GL_ELEMENT_ARRAY_BUFFER, mIndexBuffer, mWaitingIndices, mIndicesUploaded);
}

VertexStream::VertexStream() {
  glBindVertexArray(mArray.Get());
  glBindBuffer(GL_ARRAY_BUFFER, mVertexBuffer.Get());
  DescribeVertices();
}

int VertexStream::Append(std::span<const Vertex> vertices) {
  glBindVertexArray(mArray.Get());
  glBindBuffer(GL_ARRAY_BUFFER, mVertexBuffer.Get());
  if (mUsed + vertices.size() > mCapacity) {
    // Fresh storage, so that the driver need not wait for the draws that read the old.
    mCapacity = std::max({mCapacity, kMinStreamVertices, vertices.size()});
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(mCapacity * sizeof(Vertex)), nullptr,
                 GL_STREAM_DRAW);
    mUsed = 0;
  }
  void* room =
      glMapBufferRange(GL_ARRAY_BUFFER, static_cast<GLintptr>(mUsed * sizeof(Vertex)),
                       static_cast<GLsizeiptr>(vertices.size_bytes()),
                       GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
  if (room) {
    std::ranges::copy(vertices, static_cast<Vertex*>(room));
    glUnmapBuffer(GL_ARRAY_BUFFER);
  }
  return static_cast<int>(std::exchange(mUsed, mUsed + vertices.size()));
}

void VertexStream::BindQuadIndices(size_t numQuads) {
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mQuadIndexBuffer.Get());
  if (numQuads <= mNumQuadsIndexed) return;

  mNumQuadsIndexed = std::max(kMinIndexedQuads, std::bit_ceil(numQuads));
  std::vector<uint32_t> indices;
  for (uint32_t first = 0; first < mNumQuadsIndexed * 4; first += 4) {
    indices.insert(indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
  }
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * sizeof(uint32_t)),
               indices.data(), GL_STATIC_DRAW);
}

}  // namespace platform::gpu
