#include "engine/rnd/mesh/RndMesh.h"

#include <algorithm>
#include <numeric>

#include "engine/math/BSPTree.h"
#include "engine/math/Striper.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"

namespace {

constexpr int kLeastVertBytes = 48;

void LoadVert(BinStream& in, int rev, MeshVert& vert) {
  const bool hasOldWeights = rev != 10 && rev < 23;
  Vector2 weights;
  in >> vert.pos;
  if (hasOldWeights) in >> weights;
  in >> vert.norm >> vert.color >> vert.tex;
  if (hasOldWeights) vert.color = {1 - weights.x - weights.y, weights.x, weights.y, 0};
  if (rev < 11) in.Skip(2 * sizeof(float));
  if (rev > 28) {
    for (int16_t& index : vert.boneIndices) in >> index;
  }
  if (rev > 29) in.Skip(4 * sizeof(float));
}

void LoadFace(BinStream& in, int rev, MeshFace& face) {
  for (uint16_t& index : face) in >> index;
  if (rev < 1) in.Skip(3 * sizeof(int32_t));
}

}  // namespace

BinStream& operator>>(BinStream& in, RndBone& bone) { return in >> bone.bone >> bone.offset; }

RndMesh::RndMesh() { mGeomOwner = this; }

RndMesh::~RndMesh() = default;

void RndMesh::SetMat(RndMat* mat) { mMat = mat; }

void RndMesh::Mats(std::vector<RndMat*>& mats) { ListOwnMat(this, mMat, mats); }

void RndMesh::SetGeomOwner(RndMesh* owner) {
  const RndMesh* last = owner;
  while (last && last != this && !last->OwnsGeometry()) last = last->GeomOwner();
  mGeomOwner = last && last != this ? owner : this;
}

void RndMesh::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  if (!mGeomOwner.Is(from)) return;
  const auto* mesh = dynamic_cast<RndMesh*>(to);
  SetGeomOwner(mesh ? mesh->GeomOwner() : this);
}

void RndMesh::Sync(int flags) {
  if (!OwnsGeometry() || (flags & kSyncKeepPatches) || !(flags & kSyncFaces)) return;
  mPatches = flags & kSyncKeepFaceOrder ? PatchInOrder(mFaces) : PatchByNeighbors(mFaces, mVerts);
}

void RndMesh::CreateStrip(int firstFace, int numFaces, Striper& striper, STRIPERRESULT& result,
                          bool oneSided) const {
  std::vector<uint16_t> indices;
  for (const Face& face : std::span(mFaces).subspan(firstFace, numFaces)) {
    indices.insert(indices.end(), face.begin(), face.end());
  }
  striper.Init({indices, oneSided});
  striper.Compute(result);
  std::partial_sum(result.lengths.begin(), result.lengths.end(), result.lengths.begin());
}

void RndMesh::SetNumBones(int count) { mBones.resize(std::max(count, 0)); }

void RndMesh::SetBone(int index, RndTransformable* bone, bool bindHere) {
  if (index < 0 || index >= NumBones()) return Warn("%s has no bone %d", PathName(this), index);
  mBones[index].bone = bone;
  if (bone && bindHere) mBones[index].offset = WorldXfm() * Inverse(bone->WorldXfm());
}

void RndMesh::SetZeroWeightBones() {
  if (NumBones() < 2) return;
  for (Vert& vert : mVerts) {
    for (size_t i = 1; i < vert.boneIndices.size(); ++i) {
      if (vert.Weight(i) == 0) vert.boneIndices[i] = vert.boneIndices[0];
    }
  }
}

void RndMesh::UpdateSphere() {
  // Bones may carry the vertices anywhere, so a skinned mesh is never culled.
  Sphere sphere;
  if (mBones.empty()) {
    MakeWorldSphere(sphere, true);
    sphere.center = sphere.center * Inverse(WorldXfm());
  }
  SetSphere(sphere);
}

bool RndMesh::MakeWorldSphere(Sphere& sphere, bool full) {
  if (!full) return PlaceSphere(GetSphere(), WorldXfm(), sphere);
  sphere = BoundingSphere(Verts(), WorldXfm());
  return true;
}

void RndMesh::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev > 25) Vtn::Object::Load(in);
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  in >> mMat >> mGeomOwner;
  SetGeomOwner(mGeomOwner);
  if (rev > 15) in >> mMutable;
  if (rev > 17) in >> mVolume;
  if (rev > 18) in >> mTree;
  LoadGeometry(in, rev);
  if (rev > 28) in >> mBones;

  if (in.Fail()) ClearGeometry();
  if (rev < 31) SetZeroWeightBones();
  Sync(kSyncAll | kSyncKeepPatches);
}

void RndMesh::LoadGeometry(BinStream& in, int rev) {
  ClearGeometry();
  mVerts.resize(in.ReadCount(kLeastVertBytes));
  for (Vert& vert : mVerts) LoadVert(in, rev, vert);
  mFaces.resize(in.ReadCount(sizeof(Face)));
  for (Face& face : mFaces) LoadFace(in, rev, face);
  if (rev > 23) in >> mPatches;

  const size_t patched = std::accumulate(mPatches.begin(), mPatches.end(), size_t{0});
  if (!FacesFit(mFaces, mVerts.size())) in.SetFailed("a face names a vertex that the mesh lacks");
  if (patched > mFaces.size()) in.SetFailed("a mesh's patches exceed its faces");
  if (patched < mFaces.size()) mPatches = PatchInOrder(mFaces);
}

void RndMesh::ClearGeometry() {
  mVerts.clear();
  mFaces.clear();
  mPatches.clear();
}

void RndMesh::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndMesh*>(from)) {
    mMat = source->mMat;
    mMutable = source->mMutable | (type == kCopyMerge ? mMutable : 0);
    CopyGeometry(*source, type);
    mBones = source->mBones;
  }
  Sync(kSyncAll | kSyncKeepPatches);
}

void RndMesh::CopyGeometry(const RndMesh& source, CopyType type) {
  if (type == kCopyShallow || (type == kCopyMerge && !source.OwnsGeometry())) {
    return SetGeomOwner(source.GeomOwner());
  }
  mGeomOwner = this;
  mVerts = source.Verts();
  mFaces = source.Faces();
  mPatches = source.Patches();
  if (type != kCopyMerge) SetVolume(source.GetVolume());
}

DataNode RndMesh::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndMesh> kMessages{
      {"compare_edge_verts", &RndMesh::OnCompareEdgeVerts},
      {"volume", &RndMesh::GetVolume},
      {"set_volume", &RndMesh::SetVolume},
      {"set_mat", &RndMesh::SetMat},
      {"mat", &RndMesh::mMat},
      {"resize_faces", &RndMesh::OnResizeFaces},
      {"mutable", &RndMesh::mMutable},
      {"set_mutable", &RndMesh::SetMutable},
      {"num_verts", [](RndMesh& mesh) { return mesh.mVerts.size(); }},
      {"num_faces", [](RndMesh& mesh) { return mesh.mFaces.size(); }},
      {"num_bones", &RndMesh::NumBones},
      {"set_num_bones", &RndMesh::SetNumBones},
      {"unitize_normals", &RndMesh::OnUnitizeNormals},
      {"point_collide", &RndMesh::OnPointCollide},
  };
  return kMessages.Dispatch<RndDrawable, RndTransformable, Vtn::Object>(*this, msg, warn);
}

void RndMesh::OnResizeFaces(int count) {
  Faces().resize(std::max(count, 0));
  Sync(kSyncFaces);
}

void RndMesh::OnUnitizeNormals() {
  for (Vert& vert : Verts()) vert.norm = Normalized(vert.norm);
}

bool RndMesh::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  return index == path->Size() || RndTransformable::SyncProperty(value, path, index, op) ||
         RndDrawable::SyncProperty(value, path, index, op);
}
