#include "engine/rnd/mesh/RndMeshDeform.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/system/Debug.h"

namespace {

constexpr int kRewritten = RndMesh::kSyncPositions | RndMesh::kSyncNormals;

Transform Blend(std::span<const Transform> skins, const float* weights) {
  Transform sum{{{}, {}, {}}, {}};
  for (size_t i = 0; i < skins.size(); ++i) {
    if (weights[i] == 0) continue;
    for (int row = 0; row < 3; ++row) sum.m[row] += weights[i] * skins[i].m[row];
    sum.v += weights[i] * skins[i].v;
  }
  return sum;
}

int SmallestAxis(const Vector3& v) {
  const Vector3 size{std::abs(v.x), std::abs(v.y), std::abs(v.z)};
  if (size.x <= size.y && size.x <= size.z) return 0;
  return size.y < size.x && size.y < size.z ? 1 : 2;
}

/// Carries two directions along the surface, so that the normal stays square to it under scale.
Vector3 DeformNormal(const Vector3& normal, const Vtn::Matrix3& m) {
  const int axis = SmallestAxis(normal);
  const Vector3 tangent = Vtn::Matrix3{}[axis] - normal[axis] * normal;
  return Normalized(Cross(tangent * m, Cross(normal, tangent) * m));
}

}  // namespace

bool RndMeshDeform::IsExoBone(const RndTransformable* bone) {
  constexpr std::string_view kPrefix = "exo_";
  return bone && CompareNoCase(bone->Name().substr(0, kPrefix.size()), kPrefix) == 0;
}

Transform RndMeshDeform::BoneDesc::ExportWorldXfm() const {
  Transform xfm;
  for (const RndTransformable* link = bone; IsExoBone(link); link = link->TransParent()) {
    xfm = xfm * link->LocalXfm();
  }
  return xfm * exportXfm;
}

void RndMeshDeform::ReskinAll(ObjectDir* dir, SyncMeshCB* callback, bool force) {
  for (RndMeshDeform* deform : ObjDirItr<RndMeshDeform>(dir, true)) deform->Reskin(callback, force);
}

void RndMeshDeform::SetMutableAll(ObjectDir* dir) {
  for (RndMeshDeform* deform : ObjDirItr<RndMeshDeform>(dir, true)) deform->SetMutable();
}

void RndMeshDeform::SetMutable() {
  if (mMesh) mMesh->SetMutable(kRewritten | RndMesh::kSyncFaces);
}

void RndMeshDeform::SetNumBones(int count) {
  count = std::clamp(count, 0, kMaxBones);
  std::vector<float> weights(static_cast<size_t>(mNumVerts) * count);
  for (size_t vert = 0; !weights.empty() && vert < static_cast<size_t>(mNumVerts); ++vert) {
    std::copy_n(mWeights.begin() + vert * NumBones(), std::min(count, NumBones()),
                weights.begin() + vert * count);
  }
  mWeights = std::move(weights);
  mBones.resize(count);
}

void RndMeshDeform::Reskin(SyncMeshCB* callback, bool force) {
  if (!mMesh || (mReskinned && !force && !callback->HasMesh(mMesh))) return;
  if (mNumVerts != 0 && mNumVerts != std::ssize(mMesh->Verts())) {
    return Warn("%s has weights for %d vertices, but its mesh has %d", PathName(this), mNumVerts,
                mMesh->Verts().size());
  }
  callback->SyncMesh(mMesh, kRewritten);
  mReskinned = true;
  DeformVerts();
}

void RndMeshDeform::DeformVerts() {
  std::array<Transform, kMaxBones> skins;
  size_t numSkins = 0;
  for (const BoneDesc& desc : mBones) {
    if (!desc.bone) break;
    skins[numSkins++] = desc.offset * desc.ExportWorldXfm();
  }

  const bool hasMeshXfm = mMeshXfm != Transform();
  const float* weights = mWeights.data();
  for (MeshVert& vert : std::span(mMesh->Verts()).first(mNumVerts)) {
    Transform xfm = Blend(std::span(skins).first(numSkins), weights);
    if (hasMeshXfm) xfm = xfm * mMeshXfm;
    vert.pos = vert.pos * xfm;
    vert.norm = DeformNormal(vert.norm, xfm.m);
    weights += mBones.size();
  }
}

void RndMeshDeform::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mMesh;
  mNumVerts = in.ReadInRange(0, INT32_MAX);
  mBones.resize(in.ReadInRange(0, kMaxBones));
  mWeights.resize(in.CheckCount(int64_t{mNumVerts} * NumBones(), sizeof(float)));
  for (float& weight : mWeights) in >> weight;
  for (BoneDesc& desc : mBones) in >> desc.bone >> desc.offset >> desc.exportXfm;
  in >> mMeshXfm;
  if (in.Fail()) mNumVerts = 0;
}

void RndMeshDeform::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const RndMeshDeform*>(from);
  if (!source) return;
  mMesh = source->mMesh;
  mBones = source->mBones;
  mNumVerts = source->mNumVerts;
  mWeights = source->mWeights;
  mMeshXfm = source->mMeshXfm;
}

DataNode RndMeshDeform::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndMeshDeform> kMessages{{"num_bones", &RndMeshDeform::NumBones}};
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool RndMeshDeform::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndMeshDeform> kProperties{
      {"mesh", &RndMeshDeform::mMesh},
      {"num_verts", [](RndMeshDeform& deform) { return deform.mNumVerts; }},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
