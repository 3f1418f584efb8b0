#include "engine/math/Striper.h"

#include <algorithm>

namespace {

uint32_t Ends(uint16_t from, uint16_t to) { return uint32_t{from} << 16 | to; }

}  // namespace

bool Striper::Init(const STRIPERCREATE& create) {
  mIndices.clear();
  mEdges.clear();
  if (create.indices.size() % 3 != 0) return false;

  mIndices.assign(create.indices.begin(), create.indices.end());
  mOneSided = create.oneSided;
  for (uint32_t face = 0; face < mIndices.size() / 3; ++face) {
    for (int i = 0; i < 3; ++i) {
      mEdges.push_back({Ends(Corner(face, i), Corner(face, i + 1)), face, Corner(face, i + 2)});
    }
  }
  std::ranges::sort(mEdges);
  return true;
}

void Striper::Compute(STRIPERRESULT& result) {
  result = {};
  mTaken.assign(mIndices.size() / 3, false);
  for (uint32_t first = 0; first < mTaken.size(); ++first) {
    if (mTaken[first]) continue;
    const Strip strip = LongestStripFrom(first);
    for (const uint32_t face : strip.faces) mTaken[face] = true;
    result.lengths.push_back(static_cast<uint32_t>(strip.indices.size()));
    result.indices.insert(result.indices.end(), strip.indices.begin(), strip.indices.end());
  }
}

Striper::Strip Striper::LongestStripFrom(uint32_t face) {
  Strip longest;
  for (int corner = 0; corner < 3; ++corner) {
    Strip strip = Grow(face, corner);
    if (strip.faces.size() > longest.faces.size()) longest = std::move(strip);
  }
  return longest;
}

Striper::Strip Striper::Grow(uint32_t face, int firstCorner) {
  Strip strip{
      {Corner(face, firstCorner), Corner(face, firstCorner + 1), Corner(face, firstCorner + 2)},
      {face}};
  // The faces are taken only while this attempt lasts, so that it cannot run into itself.
  mTaken[face] = true;
  while (const std::optional<Edge> next = NextFace(strip)) {
    strip.indices.push_back(next->opposite);
    strip.faces.push_back(next->face);
    mTaken[next->face] = true;
  }
  for (const uint32_t taken : strip.faces) mTaken[taken] = false;
  return strip;
}

std::optional<Striper::Edge> Striper::NextFace(const Strip& strip) const {
  uint16_t from = strip.indices[strip.indices.size() - 2];
  uint16_t to = strip.indices.back();
  if (strip.faces.size() % 2 == 1) std::swap(from, to);
  const std::optional<Edge> next = FreeFaceAlong(from, to);
  return next || mOneSided ? next : FreeFaceAlong(to, from);
}

std::optional<Striper::Edge> Striper::FreeFaceAlong(uint16_t from, uint16_t to) const {
  for (const Edge& edge : std::ranges::equal_range(mEdges, Ends(from, to), {}, &Edge::ends)) {
    if (!mTaken[edge.face]) return edge;
  }
  return std::nullopt;
}
