#include "engine/rnd/anim/RndMeshAnim.h"

#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"

namespace {

/// Blends the keys at a frame into one field of the vertices. Returns whether there were any.
template <class T>
bool InterpVerts(const Keys<std::vector<T>>& keys, float frame, RndMesh::VertVector& verts,
                 T RndMesh::Vert::*field, float blend) {
  const auto [prev, next, t] = keys.BracketAt(frame);
  if (!prev) return false;
  const size_t count = std::min({prev->value.size(), next->value.size(), verts.size()});
  for (size_t i = 0; i < count; ++i) {
    T& value = verts[i].*field;
    value = BlendToward(value, BlendToward(prev->value[i], next->value[i], t), blend);
  }
  return true;
}

}  // namespace

void RndMeshAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndMeshAnim*>(from);
  if (!source) return;
  mMesh = source->mMesh;
  CopyKeys(*source, type);
}

void RndMeshAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 1) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  in >> mMesh >> OwnKeys().points >> OwnKeys().texCoords >> OwnKeys().colors;
  LoadKeysOwner(in);
}

void RndMeshAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mMesh || !(mMesh->Mutable() & RndMesh::kSyncVerts)) return;
  const MeshAnimKeys& keys = PlayedKeys();
  const auto play = [&](const auto& list, auto field, int syncFlag) {
    return InterpVerts(list, frame, mMesh->Verts(), field, blend) ? syncFlag : 0;
  };
  const int changed = play(keys.points, &RndMesh::Vert::pos, RndMesh::kSyncPositions) |
                      play(keys.texCoords, &RndMesh::Vert::tex, RndMesh::kSyncTexCoords) |
                      play(keys.colors, &RndMesh::Vert::color, RndMesh::kSyncColors);
  if (changed) mMesh->GeomOwner()->Sync(changed);
}

float RndMeshAnim::EndFrame() {
  const MeshAnimKeys& keys = PlayedKeys();
  return std::max({keys.points.LastFrame(), keys.texCoords.LastFrame(), keys.colors.LastFrame()});
}
