#include "engine/rnd/anim/RndMorph.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/system/Debug.h"

namespace {

/// Each key has two more numbers between its weight and its frame.
void LoadOldWeights(BinStream& in, Keys<float>& weights) {
  weights.resize(in.ReadCount(4 * sizeof(float)));
  for (Key<float>& key : weights) {
    in >> key.value;
    in.Skip(2 * sizeof(float));
    in >> key.frame;
  }
}

}  // namespace

DataNode RndMorph::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndMorph> kMessages{
      {"set_target", [](RndMorph& self, RndMesh* target) { self.mTarget = target; }},
      {"set_intensity", [](RndMorph& self, float intensity) { self.mIntensity = intensity; }},
      {"set_num_poses", &RndMorph::OnSetNumPoses},
      {"pose_mesh", &RndMorph::OnPoseMesh},
      {"set_pose_mesh", &RndMorph::OnSetPoseMesh},
      {"set_pose_weight", &RndMorph::OnSetPoseWeight},
  };
  return kMessages.Dispatch<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

void RndMorph::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndMorph*>(from);
  if (!source) return;
  mPoses = source->mPoses;
  mTarget = source->mTarget;
  mNormals = source->mNormals;
  mSpline = source->mSpline;
  mIntensity = source->mIntensity;
}

void RndMorph::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 4) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  mPoses.resize(in.ReadCount(2 * sizeof(int32_t)));
  for (Pose& pose : mPoses) {
    in >> pose.mesh;
    if (rev >= 2) {
      in >> pose.weights;
    } else {
      LoadOldWeights(in, pose.weights);
    }
  }
  in >> mTarget;
  if (rev >= 1) in >> mNormals >> mSpline;
  if (rev >= 3) in >> mIntensity;
}

float RndMorph::InterpWeight(const Keys<float>& keys, float frame) const {
  const auto [prev, next, t] = keys.BracketAt(frame);
  if (!prev) return 0;
  return Interp(prev->value, next->value, mSpline ? SmoothStep(t) : t);
}

void RndMorph::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mTarget || mPoses.empty()) return;

  // At full blend the first pose to reach a vertex overwrites it; otherwise the target makes room.
  size_t mixed = 0;
  if (blend != 1) MixIn(*mTarget, 1 - blend, mixed);
  float remaining = 1;
  for (auto pose = mPoses.rbegin(); pose != mPoses.rend(); ++pose) {
    if (!pose->mesh) continue;
    const bool isBase = &*pose == &mPoses.front();
    const float weight = isBase ? remaining : mIntensity * InterpWeight(pose->weights, frame);
    if (weight == 0) continue;
    remaining -= weight;
    MixIn(*pose->mesh, weight * blend, mixed);
  }

  if (mNormals) {
    for (RndMesh::Vert& vert : mTarget->Verts()) vert.norm = Normalized(vert.norm);
  }
  mTarget->GeomOwner()->Sync(RndMesh::kSyncPositions);
}

void RndMorph::MixIn(const RndMesh& pose, float weight, size_t& mixed) {
  RndMesh::VertVector& to = mTarget->Verts();
  const RndMesh::VertVector& from = pose.Verts();
  const size_t count = std::min(to.size(), from.size());
  for (size_t i = 0; i < count; ++i) {
    const Vector3 pos = weight * from[i].pos;
    const Vector3 norm = weight * from[i].norm;
    to[i].pos = i < mixed ? to[i].pos + pos : pos;
    if (mNormals) to[i].norm = i < mixed ? to[i].norm + norm : norm;
  }
  mixed = std::max(mixed, count);
}

RndMorph::Pose* RndMorph::FindPose(int index) {
  if (index >= 0 && index < std::ssize(mPoses)) return &mPoses[index];
  Warn("%s has no pose %d", PathName(this), index);
  return nullptr;
}

void RndMorph::OnSetNumPoses(int count) {
  if (count < 0) return Warn("%s can't have %d poses", PathName(this), count);
  mPoses.resize(count);
}

RndMesh* RndMorph::OnPoseMesh(int index) {
  const Pose* pose = FindPose(index);
  return pose ? pose->mesh.Get() : nullptr;
}

void RndMorph::OnSetPoseMesh(int index, RndMesh* mesh) {
  if (Pose* pose = FindPose(index)) pose->mesh = mesh;
}

void RndMorph::OnSetPoseWeight(int index, float frame, float weight) {
  Pose* pose = FindPose(index);
  if (!pose) return;
  const auto key = std::ranges::find(pose->weights, frame, &Key<float>::frame);
  if (key != pose->weights.end()) {
    key->value = weight;
  } else {
    pose->weights.Add(weight, frame, false);
  }
}
