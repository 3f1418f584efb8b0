#include "engine/rnd/wii/WiiMesh.h"

#include "engine/math/Striper.h"
#include "engine/rnd/wii/DisplayList.h"
#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

/// Texture coordinates are kept in steps of 1/512. The nudge keeps one that is meant to lie on a
/// step from falling to the step below.
float PackTexCoord(float value) {
  constexpr float kSteps = 512;
  constexpr float kNudge = 0.001f;
  return static_cast<float>(TruncateToInt(kSteps * (value + kNudge))) / kSteps;
}

bool Reflects(const RndMat* mat) { return mat && mat->GetTexGen() == RndMat::kTexGenEnviron; }

}  // namespace

WiiMesh* WiiMesh::OwnerOf(const RndMesh& mesh) { return dynamic_cast<WiiMesh*>(mesh.GeomOwner()); }

gpu::Geometry* WiiMesh::GeometryOf(RndMesh& mesh) {
  WiiMesh* owner = OwnerOf(mesh);
  return owner && owner->mGeometry.NumTriangles() > 0 ? &owner->mGeometry : nullptr;
}

void WiiMesh::Copy(const Vtn::Object* from, CopyType type) {
  RndMesh::Copy(from, type);
  const auto* source = dynamic_cast<const RndMesh*>(from);
  const WiiMesh* owner = source ? OwnerOf(*source) : nullptr;
  if (!owner || owner == this || !OwnsGeometry()) return;

  // What the source has dropped exists only in its packed form.
  if (owner->Verts().empty()) {
    const auto vertices = owner->mGeometry.Vertices();
    std::ranges::copy(vertices, mGeometry.EditVertices(vertices.size()).begin());
    mWeights = owner->mWeights;
  }
  if (owner->Faces().empty()) mGeometry.SetIndices(owner->mGeometry.Indices());
}

void WiiMesh::Sync(int flags) {
  if (!OwnsGeometry()) return;
  if (Reflects(Mat())) flags |= kSyncKeepArrays;
  RndMesh::Sync(flags);

  const int kept = flags & kSyncKeepArrays ? kSyncAll : Mutable();
  if (flags & kSyncVerts) {
    PackVerts();
    if (!(kept & kSyncVerts)) Verts() = VertVector();
  }
  if (flags & kSyncFaces) {
    Mutable() & kSyncFaces ? PackFaces() : PackStrips();
    if (!(kept & kSyncFaces)) Faces() = std::vector<Face>();
  }
}

void WiiMesh::PackVerts() {
  const VertVector& verts = Verts();
  const bool colored = NumBones() == 0;
  std::ranges::transform(verts, mGeometry.EditVertices(verts.size()).begin(), [&](const Vert& v) {
    return gpu::Vertex{ToGpu(v.pos),
                       ToGpu(v.norm),
                       {PackTexCoord(v.tex.x), PackTexCoord(v.tex.y)},
                       colored ? ToGpu(v.color) : gpu::kWhite};
  });

  mWeights.clear();
  if (NumBones() < 2) return;
  for (const Vert& v : verts) mWeights.push_back({v.color.r, v.color.g, v.color.b, v.color.a});
}

void WiiMesh::PackFaces() {
  static_assert(sizeof(Face) == 3 * sizeof(uint16_t));
  mGeometry.SetIndices({reinterpret_cast<const uint16_t*>(Faces().data()), 3 * Faces().size()});
}

void WiiMesh::PackStrips() {
  DisplayList list;
  Striper striper;
  size_t firstFace = 0;
  for (const size_t numFaces : Patches()) {
    if (firstFace + numFaces > Faces().size()) break;
    STRIPERRESULT strips;
    CreateStrip(static_cast<int>(firstFace), static_cast<int>(numFaces), striper, strips, true);
    for (size_t start = 0; const size_t end : strips.lengths) {
      list.AddStrip(std::span(strips.indices).subspan(start, end - start));
      start = end;
    }
    firstFace += numFaces;
  }
  mGeometry.SetIndices(list.Indices());
}

void WiiMesh::DrawShowing() {
  WiiMesh* owner = OwnsGeometry() ? this : OwnerOf(*this);
  if (!owner || owner->mGeometry.NumTriangles() == 0) return;
  CountDraw(*owner);

  gpu::Device& device = TheWiiRnd->Device();
  RndMat& mat = Mat() ? *Mat() : *TheRnd->DefaultMat();
  device.SetReflectNormals(Reflects(&mat));
  if (NumBones() >= 2 && !owner->mWeights.empty()) {
    const std::span<const gpu::Vertex> skinned = Skin(*owner);
    device.SetModelView(MakeWiiMtx(WiiCam::View()));
    WiiMat::ForEachPass(mat, [&] { device.Draw(owner->mGeometry, skinned); });
  } else {
    device.SetModelView(MakeWiiMtx((NumBones() > 0 ? SkinXfm(0) : WorldXfm()) * WiiCam::View()));
    WiiMat::ForEachPass(mat, [&] { device.Draw(owner->mGeometry); });
  }
}

Transform WiiMesh::SkinXfm(int bone) {
  const RndBone& entry = Bones()[bone];
  return entry.bone ? entry.offset * entry.bone->WorldXfm() : WorldXfm();
}

std::span<const gpu::Vertex> WiiMesh::Skin(const WiiMesh& owner) {
  const int numBones = std::min(NumBones(), kMaxSkinBones);
  std::array<Transform, kMaxSkinBones> xfms;
  for (int bone = 0; bone < numBones; ++bone) xfms[bone] = SkinXfm(bone);

  const std::span<const gpu::Vertex> rest = owner.mGeometry.Vertices();
  const std::span<gpu::Vertex> skinned = TheWiiRnd->GPUMem().Acquire<gpu::Vertex>(rest.size());
  for (size_t i = 0; i < rest.size(); ++i) {
    Vector3 position;
    Vector3 normal;
    for (int bone = 0; bone < numBones; ++bone) {
      const float weight = owner.mWeights[i][bone];
      if (weight == 0) continue;
      position += weight * (ToVector(rest[i].position) * xfms[bone]);
      normal += weight * (ToVector(rest[i].normal) * xfms[bone].m);
    }
    skinned[i] = {ToGpu(position), ToGpu(normal), rest[i].uv, rest[i].color};
  }
  return skinned;
}

void WiiMesh::CountDraw(const WiiMesh& owner) const {
  NgStats& stats = TheWiiRnd->Stats();
  stats.faces += static_cast<int>(owner.mGeometry.NumTriangles());
  stats.bones += NumBones();
  ++(Mutable() ? stats.mutMeshes : stats.regMeshes);
}
