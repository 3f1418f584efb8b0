#include "engine/char/skeleton/Character.h"

#include "engine/char/clips/CharDriver.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/char/skeleton/Waypoint.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/Projection.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndGroup.h"

Character::Lod::Lod(Vtn::Object* owner) : group(owner) {}

Character::Character() = default;

Character::~Character() = default;

DataNode Character::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Character> kMessages{
      {"driver", &Character::Driver},
      {"teleport", &Character::Teleport},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool Character::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Character> kProperties{
      {"min_lod", &Character::mMinLod},
      {"shadow", &Character::mShadow, &Character::SetShadow},
      {"self_shadow", &Character::mSelfShadow},
      {"spot_cutout", &Character::mSpotCutout},
      {"floor_shadow", &Character::mFloorShadow},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void Character::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* source = dynamic_cast<const Character*>(from);
  if (!source || type == kCopyMerge) return;
  mMinLod = source->mMinLod;
  mSelfShadow = source->mSelfShadow;
  mSpotCutout = source->mSpotCutout;
  mFloorShadow = source->mFloorShadow;
}

void Character::PreLoad(BinStream& in) {
  in.SkipRevision();
  RndDir::PreLoad(in);
}

void Character::PostLoad(BinStream& in) {
  RndDir::PostLoad(in);
  if (IsProxy()) return;
  mLods.resize(in.ReadCount());
  for (Lod& lod : mLods) in >> lod.group >> lod.screenSize;
  in >> mShadow >> mSelfShadow >> mSpotCutout >> mFloorShadow;
}

void Character::AddedObject(Vtn::Object* object) {
  RndDir::AddedObject(object);
  if (object->Name() == "main.drv") mDriver = dynamic_cast<CharDriver*>(object);
}

void Character::RemovingObject(Vtn::Object* object) {
  if (mDriver.Is(object)) mDriver = nullptr;
  RndDir::RemovingObject(object);
}

void Character::SyncObjects() {
  mPollState = kCharSyncObject;
  RndDir::SyncObjects();
  for (const Lod& lod : mLods) EditDraws().Remove(lod.group);
  EditDraws().Remove(mShadow);
  for (CharBonesMeshes* servo : ObjDirItr<CharBonesMeshes>(this, false)) servo->BindMeshes();
  EditPolls().Assign(SortByPollDeps(Polls().Objects()));
}

void Character::Enter() {
  mPollState = kCharEntered;
  RndDir::Enter();
}

void Character::Poll() {
  RndDir::Poll();
  mPollState = kCharPolled;
}

void Character::Exit() {
  mPollState = kCharExited;
  RndDir::Exit();
}

CharServoBone* Character::BoneServo() const {
  return mDriver ? dynamic_cast<CharServoBone*>(mDriver->Bones()) : nullptr;
}

void Character::Teleport(Waypoint* waypoint) {
  if (waypoint) SetLocalXfm(waypoint->WorldXfm());
  if (CharServoBone* servo = BoneServo()) servo->SetRegulate(waypoint);
}

void Character::SetShadow(RndGroup* shadow) {
  mShadow = shadow;
  EditDraws().Remove(shadow);
}

void Character::DrawShowing() {
  const RndEnvironScope lighting(Env(), &WorldXfm().v);
  if (RndGroup* lod = ChooseLod()) lod->Draw();
  Draws().Draw();
}

RndGroup* Character::ChooseLod() {
  if (mLods.empty()) return nullptr;
  const int coarsest = static_cast<int>(mLods.size()) - 1;
  int level = std::clamp(mMinLod, 0, coarsest);
  if (Sphere sphere; RndCam::sCurrent && MakeWorldSphere(sphere, false)) {
    const float size = ScreenSize(sphere, *RndCam::sCurrent);
    while (level < coarsest && size < mLods[level].screenSize) ++level;
  }
  return mLods[level].group;
}

// Controllers leave their work in the bones' world transforms, so each bone is flattened and put
// back by itself: moving only the root would lose that work.
void Character::DrawShadow(const Transform& light, const Plane& plane) {
  if (!mShadow || !Showing()) return;
  mPose.clear();
  RecordPose(*this);
  for (const auto& [trans, world] : mPose) trans->SetWorldXfm(Flattened(world, light, plane));
  mShadow->DrawShowing();
  for (const auto& [trans, world] : mPose) trans->SetWorldXfm(world);
}

void Character::RecordPose(RndTransformable& trans) {
  if (trans.HasDynamicConstraint()) return;
  mPose.push_back({&trans, trans.WorldXfm()});
  for (RndTransformable* child : trans.TransChildren()) RecordPose(*child);
}
