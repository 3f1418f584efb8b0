#include "engine/world/venue/WorldCrowd.h"

#include <algorithm>

#include "engine/char/skeleton/Character.h"
#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/world/venue/CrowdImpostors.h"

WorldCrowd::CharData::CharData(Vtn::Object* owner) : def(owner) {}

WorldCrowd::CharData::~CharData() = default;

bool WorldCrowd::CharData::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharDef> kProperties{
      {"character", &CharDef::character},
      {"height", &CharDef::height},
      {"density", &CharDef::density},
      {"radius", &CharDef::radius},
  };
  return kProperties.Sync<>(def, value, path, index, op);
}

WorldCrowd::WorldCrowd() : mImpostors(CrowdImpostors::Share()) {}

WorldCrowd::~WorldCrowd() = default;

DataNode WorldCrowd::Handle(DataArray* msg, bool warn) {
  static const MessageTable<WorldCrowd> kMessages{
      {"rebuild", &WorldCrowd::Rebuild},
      {"iterate_frac", &WorldCrowd::OnIterateFrac},
      {"set_fullness", &WorldCrowd::SetFullness},
  };
  return kMessages.Dispatch<RndDrawable, RndPollable, Vtn::Object>(*this, msg, warn);
}

/// {crowd iterate_frac (fraction command ...) ...} deals the characters out at random, and runs
/// each entry's commands on its share of them.
void WorldCrowd::OnIterateFrac(DataArray* msg) {
  std::vector<ObjPtr<Character>> characters;
  ForEachCharacter([&](Character& character) { characters.emplace_back(nullptr, &character); });
  const int count = static_cast<int>(characters.size());
  for (int i = count - 1; i > 0; --i) std::swap(characters[i], characters[RandomInt() % (i + 1)]);

  float total = 0;
  for (int i = Message::kFirstArg; i < msg->Size(); ++i) {
    total += std::max(msg->Array(i)->Float(0), 0.0f);
  }
  if (total <= 0) return;

  const float scale = static_cast<float>(count) / total;
  float dealt = -0.5f;
  for (int i = Message::kFirstArg, next = 0; i < msg->Size(); ++i) {
    const DataArrayPtr entry = msg->Array(i);
    dealt += scale * entry->Float(0);
    for (; next < count && static_cast<float>(next) < dealt; ++next) {
      if (characters[next]) entry->ExecuteScript(1, characters[next]);
    }
  }
}

bool WorldCrowd::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldCrowd> kProperties{
      {"num", &WorldCrowd::mNum},
      {"placement_mesh", &WorldCrowd::mPlacementMesh, &WorldCrowd::OnSetPlacementMesh},
      {"characters", &WorldCrowd::mCharacters},
      {"show_3d_only", &WorldCrowd::mShow3DOnly},
      {"environ", &WorldCrowd::mEnviron},
      {"lod", &WorldCrowd::mLod, &WorldCrowd::SetLod},
  };
  return kProperties.Sync<RndDrawable>(*this, value, path, index, op);
}

void WorldCrowd::OnSetPlacementMesh(RndMesh* mesh) {
  mPlacementMesh = mesh;
  if (mesh) mesh->SetMutable(RndMesh::kSyncAll);
}

void WorldCrowd::SetLod(int lod) { mLod = std::clamp(lod, 0, CrowdImpostors::kNumLods - 1); }

void WorldCrowd::Copy(const Vtn::Object* from, CopyType type) {
  RndDrawable::Copy(from, type);
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const WorldCrowd*>(from);
  if (!source || source == this) return;
  mPlacementMesh = source->mPlacementMesh;
  mNum = source->mNum;
  mEnviron = source->mEnviron;
  mShow3DOnly = source->mShow3DOnly;

  mCharacters.clear();
  for (const CharData& theirs : source->mCharacters) mCharacters.emplace_back().def = theirs.def;
  CreateMeshes();
  for (auto ours = mCharacters.begin(); const CharData& theirs : source->mCharacters) {
    if (ours->impostors && theirs.impostors) {
      ours->impostors->Instances() = theirs.impostors->Instances();
    }
    ours->members3D = theirs.members3D;
    ours++->num3DShown = theirs.num3DShown;
  }
}

void WorldCrowd::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  RndDrawable::Load(in);
  in >> mPlacementMesh;
  if (rev < 3) in.Skip(sizeof(int32_t));
  in >> mNum;
  if (rev < 8) in.Skip(1);
  mCharacters.resize(in.ReadCount(3 * sizeof(int32_t)));
  for (CharData& type : mCharacters) {
    in >> type.def.character >> type.def.height >> type.def.density;
    if (rev >= 2) in >> type.def.radius;
  }
  if (rev >= 7) in >> mEnviron;
  rev >= 2 ? LoadMembers(in, rev) : Rebuild();
  if (rev >= 5) in >> mRebuildCount;
  if (rev >= 6) in >> mShow3DOnly;
  if (rev >= 1) Vtn::Object::Load(in);
}

void WorldCrowd::LoadMembers(BinStream& in, int rev) {
  CreateMeshes();
  for (CharData& type : mCharacters) {
    if (type.impostors) {
      in >> type.impostors->Instances();
    } else if (rev >= 4) {
      in.Get<RndMultiMesh::InstanceList>();
    }
  }
}

template <class Visit>
void WorldCrowd::ForEachCharacter(Visit visit) const {
  for (const CharData& type : mCharacters) {
    if (Character* character = type.def.character) visit(*character);
  }
}

void WorldCrowd::Poll() {
  if (Showing()) ForEachCharacter([](Character& character) { character.Poll(); });
}

void WorldCrowd::Enter() {
  RndPollable::Enter();
  ForEachCharacter([](Character& character) {
    if (character.GetPollState() != Character::kCharEntered) character.Enter();
  });
}

void WorldCrowd::Exit() {
  RndPollable::Exit();
  ForEachCharacter([](Character& character) { character.Exit(); });
}

void WorldCrowd::ListPollChildren(std::vector<RndPollable*>& children) const {
  ForEachCharacter([&](Character& character) { children.push_back(&character); });
}

void WorldCrowd::ListDrawChildren(std::vector<RndDrawable*>& children) {
  ForEachCharacter([&](Character& character) { children.push_back(&character); });
}

void WorldCrowd::UpdateSphere() {
  Sphere sphere;
  MakeWorldSphere(sphere, true);
  SetSphere(sphere);
}

bool WorldCrowd::MakeWorldSphere(Sphere& sphere, bool total) {
  if (!total) {
    sphere = GetSphere();
    return sphere.radius != 0;
  }
  sphere = {};
  for (CharData& type : mCharacters) {
    Sphere part;
    if (type.impostors && type.impostors->MakeWorldSphere(part, true)) sphere.GrowToContain(part);
  }
  return true;
}

void WorldCrowd::Mats(std::vector<RndMat*>& mats) {
  RndMat& mat = mImpostors->Mat();
  mat.SetShaderOptions({kShaderMultiMeshBillboard, true});
  mat.SetUseEnviron(mEnviron != nullptr);
  mats.push_back(&mat);
}

void WorldCrowd::DrawShowing() {
  if (!mPlacementMesh || !RndCam::Current()) return;
  const Vtn::Matrix3 rotation = MemberRotation();
  std::vector<CharData*> types;
  for (CharData& type : mCharacters) {
    if (!type.def.character || !type.impostors) continue;
    Draw3DMembers(type, rotation);
    types.push_back(&type);
  }
  if (mShow3DOnly) return;
  for (std::span<CharData*> left = types; !left.empty();) {
    const size_t count = std::min<size_t>(left.size(), CrowdImpostors::kPictures);
    DrawImpostors(left.first(count), rotation);
    left = left.subspan(count);
  }
}

Vtn::Matrix3 WorldCrowd::MemberRotation() const {
  const Vtn::Matrix3& ground = mPlacementMesh->WorldXfm().m;
  if (mRotate == kCrowdRotateNone) return ground;
  const Vector3& up = ground.z;
  const Vector3& view = RndCam::Current()->WorldXfm().m.y;
  const Vector3 right = Normalized(mRotate == kCrowdRotateFace ? Cross(up, view) : Cross(view, up));
  return {right, Cross(up, right), up};
}

void WorldCrowd::Draw3DMembers(const CharData& type, const Vtn::Matrix3& rotation) {
  for (const Member3D& member : std::span(type.members3D).first(type.num3DShown)) {
    type.def.character->SetWorldXfm({rotation, member.xfm.v - type.def.Lift()});
    type.def.character->Draw();
  }
}

// All pictures are taken before the first is shown, as each change of surface halts a renderer.
void WorldCrowd::DrawImpostors(std::span<CharData*> types, const Vtn::Matrix3& rotation) {
  RndCam& viewer = *RndCam::Current();
  mImpostors->SetLod(mLod);
  std::vector<CharData*> seen;
  for (CharData* type : types) {
    Character& character = *type->def.character;
    const float height = type->def.height;
    const int picture = static_cast<int>(seen.size());
    mImpostors->Aim(viewer, mPlacementMesh->WorldXfm().v, height);
    character.SetWorldXfm({rotation, {}});
    const Vtn::Rect part = mImpostors->Bounds(character);
    const auto inView = [&](const Transform& member) {
      return CrowdImpostors::IsInView(viewer, member.v, height, part);
    };
    if (std::ranges::none_of(type->impostors->Instances(), inView)) continue;
    CrowdImpostors::Crop(*type->billboard, height, picture, part);
    mImpostors->TakePicture(character, picture, mEnviron);
    seen.push_back(type);
  }
  if (seen.empty()) return;
  viewer.Select();
  mImpostors->Mat().SetUseEnviron(mEnviron != nullptr);
  for (const CharData* type : seen) type->impostors->DrawShowing();
}
