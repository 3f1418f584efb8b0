#include "game/hud/widgets/PlayerDiffIcon.h"

#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/ui/UIManager.h"
#include "game/hud/widgets/DuviLabel.h"

namespace {

constexpr int32_t kRevision = 0;

}  // namespace

void PlayerDiffIcon::Init() {
  Register<PlayerDiffIcon>();
  TheUI->InitResources(StaticClassName());
}

bool PlayerDiffIcon::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<PlayerDiffIcon> kProperties{
      {"num_players", &PlayerDiffIcon::mNumPlayers},
      {"diff", &PlayerDiffIcon::mDiff},
  };
  return kProperties.Sync<UIComponent>(*this, value, path, index, op);
}

void PlayerDiffIcon::Copy(const Vtn::Object* from, CopyType type) {
  if (const auto* source = dynamic_cast<const PlayerDiffIcon*>(from)) {
    SetNumPlayersDiff(source->mNumPlayers, source->mDiff);
  }
  UIComponent::Copy(from, type);
}

void PlayerDiffIcon::Save(BinStream& out) {
  out << kRevision << mNumPlayers << mDiff;
  UIComponent::Save(out);
}

void PlayerDiffIcon::PreLoad(BinStream& in) {
  in.Skip(sizeof kRevision);
  in >> mNumPlayers >> mDiff;
  UIComponent::PreLoad(in);
}

void PlayerDiffIcon::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  Update();
}

void PlayerDiffIcon::SetNumPlayersDiff(int numPlayers, int diff) {
  mNumPlayers = numPlayers;
  mDiff = diff;
}

template <class T>
std::vector<T*> PlayerDiffIcon::FindLinked(Symbol key) const {
  std::vector<T*> objects;
  const DataArray* names = TypeDef() && ResourceDir() ? TypeDef()->FindArray(key, false) : nullptr;
  for (int i = 1; names && i < names->Size(); ++i) {
    objects.push_back(ResourceDir()->Find<T>(names->Str(i)));
  }
  return objects;
}

RndMat* PlayerDiffIcon::FindLinkedMat(Symbol key) const {
  const std::vector<RndMat*> mats = FindLinked<RndMat>(key);
  return mats.empty() ? nullptr : mats.front();
}

void PlayerDiffIcon::Update() {
  UIComponent::Update();
  mPlayerMeshes = FindLinked<RndMesh>("player_meshes");
  mPlayerMat = FindLinkedMat("player_mat");
  mNoPlayerMat = FindLinkedMat("no_player_mat");
  mDiffLabels = FindLinked<DuviLabel>("diff_labels");
}

void PlayerDiffIcon::DrawShowing() {
  RndDir* scene = ResourceDir();
  if (!scene) return;
  for (int i = 0; i < std::ssize(mPlayerMeshes); ++i) {
    if (mPlayerMeshes[i]) mPlayerMeshes[i]->SetMat(i < mNumPlayers ? mPlayerMat : mNoPlayerMat);
  }
  for (int i = 0; i < std::ssize(mDiffLabels); ++i) {
    if (mDiffLabels[i]) mDiffLabels[i]->SetShowing(i == mDiff);
  }
  for (UILabel* label : ObjDirItr<UILabel>(scene, true)) label->SetAlpha(mAlpha);
  for (RndMat* mat : ObjDirItr<RndMat>(scene, true)) mat->SetAlpha(mAlpha);
  scene->SetWorldXfm(WorldXfm());
  scene->Draw();
}

RndDrawable* PlayerDiffIcon::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  return ResourceDir() ? ResourceDir()->Collide(segment, distance, plane) : nullptr;
}

int PlayerDiffIcon::CollidePlane(const Plane& plane) {
  return ResourceDir() ? ResourceDir()->CollidePlane(plane) : kBehindPlane;
}
