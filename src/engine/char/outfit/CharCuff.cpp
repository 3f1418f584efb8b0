#include "engine/char/outfit/CharCuff.h"

#include <algorithm>
#include <cmath>

#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMeshDeform.h"
#include "engine/system/Debug.h"

namespace {

constexpr int32_t kRevision = 8;
constexpr int kOldestCurrentRevision = 7;
/// For records from before there was an outer radius.
constexpr float kOuterMargin = 0.5f;

constexpr int kMaskBits = 32;
/// A vertex this near the closed end counts as lying on it.
constexpr float kEndTolerance = 0.01f;
constexpr int kRingSegments = 32;

void AddBoneChildren(std::vector<const RndTransformable*>& bones, const RndTransformable* bone) {
  if (!bone->Name().starts_with("bone_")) return;
  bones.push_back(bone);
  for (const RndTransformable* child : bone->TransChildren()) AddBoneChildren(bones, child);
}

/// A bit for each of the mesh's bones that is among `bones`.
uint32_t BoneMask(const std::vector<const RndTransformable*>& bones, const RndMesh& mesh) {
  uint32_t mask = 0;
  for (int i = 0; i < std::min(mesh.NumBones(), kMaskBits); ++i) {
    if (std::ranges::count(bones, mesh.Bones()[i].bone.Get()) > 0) mask |= 1u << i;
  }
  return mask;
}

bool Follows(const RndMesh::Vert& vert, uint32_t boneMask) {
  return std::ranges::any_of(vert.boneIndices, [boneMask](int bone) {
    return bone >= 0 && bone < kMaskBits && (boneMask & 1u << bone);
  });
}

float AlongAxis(const Vector3& point, const Transform& cuff) {
  return Dot(cuff.m.z, point) - Dot(cuff.m.z, cuff.v);
}

Vector2 RingDirection(int segment) {
  const float angle = segment * kTwoPi / kRingSegments;
  return {Sine(angle), Cosine(angle)};
}

}  // namespace

DataNode CharCuff::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharCuff>::DispatchToBases<RndTransformable, Vtn::Object>(*this, msg, warn);
}

bool CharCuff::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharCuff> kProperties{
      {"offset0", &CharCuff::RingValue<0, &Ring::offset>},
      {"radius0", &CharCuff::RingValue<0, &Ring::radius>},
      {"offset1", &CharCuff::RingValue<1, &Ring::offset>},
      {"radius1", &CharCuff::RingValue<1, &Ring::radius>},
      {"offset2", &CharCuff::RingValue<2, &Ring::offset>},
      {"radius2", &CharCuff::RingValue<2, &Ring::radius>},
      {"outer_radius", &CharCuff::mOuterRadius},
      {"open_end", &CharCuff::mOpenEnd},
      {"bone", &CharCuff::mBone},
      {"eccentricity", &CharCuff::mEccentricity},
      {"category", &CharCuff::mCategory},
      {"ignore", &CharCuff::mIgnore},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void CharCuff::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const CharCuff*>(from);
  if (!source) return;
  mRings = source->mRings;
  mOuterRadius = source->mOuterRadius;
  mOpenEnd = source->mOpenEnd;
  mIgnore = source->mIgnore;
  mBone = source->mBone;
  mEccentricity = source->mEccentricity;
  mCategory = source->mCategory;
}

// A transformable writes no record, so this one cannot be read back.
void CharCuff::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  for (const Ring& ring : mRings) out << ring.radius << ring.offset;
  out << mOuterRadius << mOpenEnd << mBone << mEccentricity << mCategory << mIgnore;
}

void CharCuff::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndTransformable::Load(in);
  for (Ring& ring : mRings) in >> ring.radius >> ring.offset;
  mOuterRadius = rev >= 2 ? in.Get<float>() : mRings[1].radius + kOuterMargin;
  mOpenEnd = rev >= 3 && in.Get<bool>();
  mBone = TransParent();
  if (rev >= 4) in >> mBone;
  mEccentricity = rev >= 5 ? in.Get<float>() : 1;
  mCategory = rev >= 6 ? in.Get<Symbol>() : Symbol();
  if (rev >= 8) in >> mIgnore;
  if (rev < kOldestCurrentRevision) Warn("%s is an old cuff and should be checked", PathName(this));
}

void CharCuff::Highlight() {
  const auto place = [this](const Vector2& across, float offset) {
    return Vector3{across.x, across.y, offset} * WorldXfm();
  };
  const auto onRing = [&](int ring, int segment) {
    const Vector2 direction = RingDirection(segment);
    return place(direction * mRings[ring].radius * Eccentricity(direction), mRings[ring].offset);
  };
  const auto onOuter = [&](int segment) {
    return place(RingDirection(segment) * mOuterRadius, mRings[1].offset);
  };
  for (int segment = 0; segment < kRingSegments; ++segment) {
    for (const int ring : {0, 1}) {
      TheRnd->DrawLine(onRing(ring, segment), onRing(ring, segment + 1), {});
      TheRnd->DrawLine(onRing(ring, segment), onRing(ring + 1, segment), {});
    }
    TheRnd->DrawLine(onOuter(segment), onOuter(segment + 1), {});
  }
}

float CharCuff::Eccentricity(const Vector2& direction) const {
  const Vector2 squashed{direction.x, direction.y / mEccentricity};
  return std::sqrt(LengthSquared(direction) / LengthSquared(squashed));
}

void CharCuff::DeformAll(ObjectDir* dir, SyncMeshCB* callback) {
  for (CharCuff* cuff : ObjDirItr<CharCuff>(dir, true)) cuff->Deform(callback);
}

void CharCuff::Deform(SyncMeshCB* callback) {
  if (!mBone) return;
  std::optional<std::vector<RndMesh*>> skipped = MeshesToSkip();
  if (!skipped) return;
  OutfitLoader* loader = *ObjDirItr<OutfitLoader>(Dir(), true);
  const OutfitLoader::Category* category = loader ? loader->FindCategory(mCategory) : nullptr;
  if (!category) return Warn("%s finds no outfit category \"%s\"", PathName(this), mCategory);

  std::vector<const RndTransformable*> bones;
  AddBoneChildren(bones, mBone);
  for (Vtn::Object* object : category->Objects()) {
    auto* mesh = dynamic_cast<RndMesh*>(object);
    if (!mesh || std::ranges::count(*skipped, mesh) > 0) continue;
    skipped->push_back(mesh);
    if (const uint32_t mask = BoneMask(bones, *mesh)) DeformMesh(mesh, mask, callback);
  }
}

bool CharCuff::Outranks(const CharCuff& other) const {
  if (mOuterRadius == other.mOuterRadius) return Name() > other.Name();
  return mOuterRadius > other.mOuterRadius;
}

std::optional<std::vector<RndMesh*>> CharCuff::MeshesToSkip() const {
  std::vector<RndMesh*> meshes;
  for (const CharCuff* other : ObjDirItr<CharCuff>(Dir(), true)) {
    if (other == this || other->mBone != mBone) continue;
    if (other->Outranks(*this)) return std::nullopt;
    meshes.insert(meshes.end(), other->mIgnore.begin(), other->mIgnore.end());
  }
  return meshes;
}

void CharCuff::DeformMesh(RndMesh* mesh, uint32_t boneMask, SyncMeshCB* callback) {
  const std::optional<Transform> cuff = XfmInMesh(*mesh);
  if (!cuff) return;
  const std::function<void()> announceChange = [&, announced = false]() mutable {
    if (!std::exchange(announced, true)) callback->SyncMesh(mesh, kSyncFlags);
  };

  for (RndMesh::Vert& vert : mesh->Verts()) {
    if (!Follows(vert, boneMask)) continue;
    if (const std::optional<Vector3> squeezed = Squeeze(vert.pos, *cuff)) {
      announceChange();
      vert.pos = *squeezed;
    }
  }
  if (!mOpenEnd) DropCollapsedFaces(*mesh, boneMask, *cuff, announceChange);
}

void CharCuff::DropCollapsedFaces(RndMesh& mesh, uint32_t boneMask, const Transform& cuff,
                                  const std::function<void()>& announceChange) const {
  const auto isCollapsed = [&](uint16_t index) {
    const RndMesh::Vert& vert = mesh.Verts()[index];
    return Follows(vert, boneMask) && AlongAxis(vert.pos, cuff) <= mRings[0].offset + kEndTolerance;
  };
  std::vector<RndMesh::Face>& faces = mesh.Faces();
  if (!FacesFit(faces, mesh.Verts().size())) return;
  for (size_t i = 0; i < faces.size();) {
    if (std::ranges::all_of(faces[i], isCollapsed)) {
      announceChange();
      faces[i] = faces.back();
      faces.pop_back();
    } else {
      ++i;
    }
  }
}

std::optional<Transform> CharCuff::XfmInMesh(const RndMesh& mesh) {
  if (!TransParent() || TransParent() == dynamic_cast<RndTransformable*>(Dir())) return LocalXfm();
  if (mesh.NumBones() == 0 || !mesh.Bones().front().bone) return std::nullopt;
  const RndBone& first = mesh.Bones().front();
  return WorldXfm() * Inverse(first.bone->WorldXfm()) * Inverse(first.offset);
}

float CharCuff::RadiusAt(float offset) const {
  const int inner = offset < mRings[1].offset ? 0 : 1;
  const Ring& from = mRings[inner + 1];
  const Ring& to = mRings[inner];
  return Interp(from.radius, to.radius, (offset - from.offset) / (to.offset - from.offset));
}

std::optional<Vector3> CharCuff::Squeeze(const Vector3& point, const Transform& cuff) const {
  const float offset = AlongAxis(point, cuff);
  const bool pastEnd = offset < mRings[0].offset;
  if (offset >= mRings[2].offset || (pastEnd && mOpenEnd)) return std::nullopt;

  const Vector3 center = cuff.v + cuff.m.z * offset;
  const Vector3 spoke = point - center;
  const Vector2 direction{Dot(spoke, cuff.m.x), Dot(spoke, cuff.m.y)};
  // As the rings measure it. A point on the axis stays on it.
  const float radius = direction == Vector2{} ? 0 : Length(spoke) / Eccentricity(direction);
  const auto spokeTo = [&](float wanted) { return radius > 0 ? spoke * (wanted / radius) : spoke; };

  if (pastEnd) return cuff.v + cuff.m.z * mRings[0].offset + spokeTo(mRings[0].radius);
  if (radius > RadiusAt(offset)) return center + spokeTo(RadiusAt(offset));
  return std::nullopt;
}
