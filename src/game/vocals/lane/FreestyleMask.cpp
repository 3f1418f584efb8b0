#include "game/vocals/lane/FreestyleMask.h"

#include "engine/rnd/mesh/RndMesh.h"

namespace {

constexpr size_t kQuadVerts = 4;
/// Over a segment, u runs from one of these to its negative.
constexpr float kTurningU = 2;
constexpr float kRepeatsPerSegment = 2 * kTurningU;

std::unique_ptr<RndMesh> CopyOf(const RndMesh& prototype) {
  auto mesh = Vtn::Object::New<RndMesh>();
  mesh->Copy(&prototype, Vtn::Object::kCopyDeep);
  return mesh;
}

void Place(RndMesh::Vert& vert, float x, float u) {
  vert.pos.x = x;
  vert.tex.x = u;
}

}  // namespace

std::unique_ptr<RndMesh> MakeMask(const RndMesh& prototype, float length) {
  if (prototype.Verts().size() < kQuadVerts || prototype.Verts()[3].pos.x == 0) return nullptr;
  std::unique_ptr<RndMesh> mask = CopyOf(prototype);
  for (const int vert : {0, 3}) {
    Place(mask->Verts()[vert], length, length / prototype.Verts()[3].pos.x);
  }
  mask->Sync(RndMesh::kSyncVerts);
  return mask;
}

std::vector<std::unique_ptr<RndMesh>> MakeSegmentedMask(const RndMesh& prototype, float length) {
  std::vector<std::unique_ptr<RndMesh>> pieces;
  if (prototype.Verts().size() < kQuadVerts || !(prototype.Verts()[0].pos.x > 0)) return pieces;
  const float repeatLength = prototype.Verts()[0].pos.x;
  const int numSegments = static_cast<int>(prototype.Verts().size() / 2) - 1;

  float repeatsLeft = length / repeatLength;
  float x = 0;
  float u = -kTurningU;
  for (bool reachedEnd = false; !reachedEnd;) {
    RndMesh& piece = *pieces.emplace_back(CopyOf(prototype));
    const auto placePair = [&](int pair, float atX, float atU) {
      for (const int side : {0, 1}) Place(piece.Verts()[2 * pair + side], atX, atU);
    };
    placePair(numSegments, x, u);
    u = -u;

    int pair = numSegments - 1;
    for (; pair >= 0 && repeatsLeft > kRepeatsPerSegment; --pair) {
      x += kRepeatsPerSegment * repeatLength;
      placePair(pair, x, u);
      u = -u;
      repeatsLeft -= kRepeatsPerSegment;
    }
    reachedEnd = pair >= 0;
    const float endU = u > 0 ? repeatsLeft - kTurningU : kTurningU - repeatsLeft;
    for (; pair >= 0; --pair) placePair(pair, length, endU);
    piece.Sync(RndMesh::kSyncAll);
  }
  return pieces;
}
