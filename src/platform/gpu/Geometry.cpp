#include "platform/gpu/Geometry.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>
#include <cstddef>
#include <utility>

namespace platform::gpu {
namespace {

constexpr size_t kMinStreamVertices = 1 << 15;
constexpr size_t kMinIndexedQuads = 1 << 12;

/// Binds `array` and tells it how to read `buffer`. The order is the vertex shader's.
void DescribeVertices(const GlName& array, const GlName& buffer) {
  struct Attribute {
    GLint size;
    GLenum type;
    size_t offset;
  };
  constexpr Attribute kAttributes[] = {{3, GL_FLOAT, offsetof(Vertex, position)},
                                       {3, GL_FLOAT, offsetof(Vertex, normal)},
                                       {2, GL_FLOAT, offsetof(Vertex, uv)},
                                       {4, GL_UNSIGNED_BYTE, offsetof(Vertex, color)}};
  glBindVertexArray(array.Get());
  glBindBuffer(GL_ARRAY_BUFFER, buffer.Get());
  for (GLuint location = 0; const auto& [size, type, offset] : kAttributes) {
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location++, size, type, type != GL_FLOAT, sizeof(Vertex),
                          reinterpret_cast<const void*>(offset));
  }
}

template <class T>
void Upload(GLenum target, const GlName& buffer, const std::vector<T>& data, GLenum usage) {
  glBindBuffer(target, buffer.Get());
  glBufferData(target, static_cast<GLsizeiptr>(data.size() * sizeof(T)), data.data(), usage);
}

}  // namespace

std::span<Vertex> Geometry::EditVertices(size_t count) {
  mVertices.resize(count);
  mVerticesChanged = true;
  mBounds.reset();
  return mVertices;
}

void Geometry::SetIndices(std::span<const uint16_t> indices) {
  mIndices.assign(indices.begin(), indices.end());
  mHighestIndex = indices.empty() ? 0 : std::ranges::max(indices);
  mIndicesChanged = true;
}

const Geometry::Bounds& Geometry::GetBounds() {
  if (mBounds || mVertices.empty()) return mBounds ? *mBounds : mBounds.emplace();
  std::array<float, 3> low = mVertices.front().position;
  std::array<float, 3> high = low;
  for (const Vertex& vertex : mVertices) {
    for (size_t axis = 0; axis < low.size(); ++axis) {
      low[axis] = std::min(low[axis], vertex.position[axis]);
      high[axis] = std::max(high[axis], vertex.position[axis]);
    }
  }
  mBounds.emplace();
  for (size_t axis = 0; axis < low.size(); ++axis) {
    mBounds->middle[axis] = (low[axis] + high[axis]) / 2;
    mBounds->reach[axis] = (high[axis] - low[axis]) / 2;
  }
  return *mBounds;
}

void Geometry::Bind() {
  // What changes after it has been drawn is taken to change often.
  const GLenum usage = mArray ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
  if (mArray) {
    glBindVertexArray(mArray.Get());
  } else {
    mArray = GlName(GlName::Kind::kVertexArray);
    mVertexBuffer = GlName(GlName::Kind::kBuffer);
    mIndexBuffer = GlName(GlName::Kind::kBuffer);
    DescribeVertices(mArray, mVertexBuffer);
  }
  if (std::exchange(mVerticesChanged, false))
    Upload(GL_ARRAY_BUFFER, mVertexBuffer, mVertices, usage);
  if (std::exchange(mIndicesChanged, false)) {
    Upload(GL_ELEMENT_ARRAY_BUFFER, mIndexBuffer, mIndices, usage);
  }
}

VertexStream::VertexStream() {
  for (const Part& part : mParts) {
    DescribeVertices(part.array, part.buffer);
    TurnToNextPart();
    Grow(kMinStreamVertices);
  }
}

void VertexStream::TurnToNextPart() {
  mPart = (mPart + 1) % mParts.size();
  mUsed = 0;
}

void VertexStream::Grow(size_t numVertices) {
  Part& part = mParts[mPart];
  part.capacity = numVertices;
  glBindBuffer(GL_ARRAY_BUFFER, part.buffer.Get());
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(numVertices * sizeof(Vertex)), nullptr,
               GL_STREAM_DRAW);
}

// Fresh storage for each part would do without waiting too, but a software renderer wipes it first.
int VertexStream::Append(std::span<const Vertex> vertices) {
  if (mUsed + vertices.size() > mParts[mPart].capacity) TurnToNextPart();
  if (vertices.size() > mParts[mPart].capacity) Grow(vertices.size());
  glBindVertexArray(mParts[mPart].array.Get());
  glBindBuffer(GL_ARRAY_BUFFER, mParts[mPart].buffer.Get());
  // The first vertices of a part wait for whatever was drawn from it last time round.
  const GLbitfield noWaiting =
      mUsed > 0 ? GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT : 0;
  void* room = glMapBufferRange(GL_ARRAY_BUFFER, static_cast<GLintptr>(mUsed * sizeof(Vertex)),
                                static_cast<GLsizeiptr>(vertices.size_bytes()),
                                GL_MAP_WRITE_BIT | noWaiting);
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
  Upload(GL_ELEMENT_ARRAY_BUFFER, mQuadIndexBuffer, indices, GL_STATIC_DRAW);
}

}  // namespace platform::gpu
