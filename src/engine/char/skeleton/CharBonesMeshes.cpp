#include "engine/char/skeleton/CharBonesMeshes.h"

#include "engine/obj/ObjectDir.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

int AxisOf(CharBones::Type rotation) { return rotation - CharBones::kRotX; }

void Pose(const CharBones::Channel& channel, Transform& xfm) {
  if (channel.type == CharBones::kPos) {
    xfm.v = std::get<Vector3>(channel.value);
  } else if (channel.type == CharBones::kScale) {
    xfm.m = Scaled(Unscaled(xfm.m), std::get<Vector3>(channel.value));
  } else if (channel.type == CharBones::kQuat) {
    xfm.m = MakeRotMatrix(Normalized(std::get<Vtn::Quat>(channel.value)));
  } else {
    Vector3 angles;
    angles[AxisOf(channel.type)] = std::get<float>(channel.value);
    xfm.m = MakeRotMatrix(angles);
  }
}

/// Of a rotation about that axis alone.
float AngleAbout(int axis, const Vtn::Matrix3& m) {
  const int next = (axis + 1) % 3;
  return std::atan2(m[next][(axis + 2) % 3], m[next][next]);
}

void Acquire(CharBones::Channel& channel, const Transform& xfm) {
  channel.weight = 1;
  if (channel.type == CharBones::kPos) {
    channel.value = xfm.v;
  } else if (channel.type == CharBones::kScale) {
    channel.value = MakeScale(xfm.m);
  } else if (channel.type == CharBones::kQuat) {
    channel.value = Vtn::Quat::FromMatrix(Unscaled(xfm.m));
  } else {
    channel.value = AngleAbout(AxisOf(channel.type), xfm.m);
  }
}

}  // namespace

CharBonesMeshes::CharBonesMeshes() = default;

CharBonesMeshes::~CharBonesMeshes() = default;

void CharBonesMeshes::StuffMeshes(const std::list<Vtn::Object*>& objects) {
  std::vector<Bone> bones;
  for (Vtn::Object* object : objects) {
    if (!dynamic_cast<RndTransformable*>(object)) continue;
    bones.push_back({ChannelName(object->Name(), kPos)});
    bones.push_back({ChannelName(object->Name(), kQuat)});
  }
  AddBones(bones);
}

RndTransformable* CharBonesMeshes::FindMesh(Symbol channel) const {
  if (!Dir()) return nullptr;
  const String bone(channel.View().substr(0, channel.View().rfind('.')));
  auto* mesh = Dir()->Find<RndTransformable>(bone + ".mesh", false);
  return mesh ? mesh : Dir()->Find<RndTransformable>(bone + ".trans", false);
}

void CharBonesMeshes::ChannelAdded(Channel& channel) {
  if (const RndTransformable* mesh = FindMesh(channel.name)) Acquire(channel, mesh->LocalXfm());
}

void CharBonesMeshes::BindMeshes() {
  mMeshes.clear();
  for (const Channel& channel : Channels()) mMeshes.push_back(FindMesh(channel.name));
}

void CharBonesMeshes::AppendMeshes(std::list<Vtn::Object*>& objects) const {
  for (RndTransformable* mesh : mMeshes) objects.push_back(mesh);
}

void CharBonesMeshes::PoseMeshes() {
  // A rotation replaces the whole matrix, so the scales go last.
  for (const bool scales : {false, true}) {
    for (size_t i = 0; i < mMeshes.size(); ++i) {
      const Channel& channel = Channels()[i];
      if ((channel.type == kScale) != scales || channel.weight == 0 || !mMeshes[i]) continue;
      Pose(channel, mMeshes[i]->DirtyLocalXfm());
    }
  }
}

void CharBonesMeshes::AcquirePose() {
  for (size_t i = 0; i < mMeshes.size(); ++i) {
    if (mMeshes[i]) Acquire(Channels()[i], mMeshes[i]->LocalXfm());
  }
}
