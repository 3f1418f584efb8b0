#include "engine/rnd/scene/RndGroup.h"

#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/Projection.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndUtl.h"

DataNode RndGroup::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndGroup> kMessages{
      {"sort_draws", &RndGroup::SortDraws},
      {"add_object", [](RndGroup& self, Vtn::Object* object) { self.AddObject(object); }},
      {"remove_object", &RndGroup::RemoveObject},
      {"clear_objects", &RndGroup::ClearObjects},
      {"get_draws", &RndGroup::OnGetDraws},
  };
  return kMessages.Dispatch<RndAnimatable, RndDrawable, RndTransformable, Vtn::Object>(*this, msg,
                                                                                       warn);
}

/// The choices for "draw_only", of which the first is none.
DataArrayPtr RndGroup::OnGetDraws() const {
  DataArrayPtr draws = DataArray::Of({nullptr});
  mDraws.ForEach([&](RndDrawable& drawable) { draws->Append(&drawable); });
  return draws;
}

bool RndGroup::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndGroup> kProperties{
      {"objects", &RndGroup::mObjects, &RndGroup::Update},
      {"environ", &RndGroup::mEnv},
      {"draw_only", &RndGroup::mDrawOnly},
      {"lod", &RndGroup::mLod},
      {"lod_screen_size", &RndGroup::mLodScreenSize},
  };
  return kProperties.Sync<RndDrawable, RndTransformable, RndAnimatable>(*this, value, path, index,
                                                                        op);
}

void RndGroup::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  RndDrawable::Copy(from, type);
  RndTransformable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndGroup*>(from)) {
    mEnv = source->mEnv;
    mDrawOnly = source->mDrawOnly;
    mLod = source->mLod;
    mLodScreenSize = source->mLodScreenSize;
    if (type == kCopyDeep) mObjects = source->mObjects;
  }
  Update();
}

void RndGroup::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 8) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  if (rev >= 11) {
    in >> mObjects >> mEnv;
    mDrawOnly = nullptr;
    if (rev >= 13) in >> mDrawOnly;
    Update();
  }
  if (rev >= 12) in >> mLod >> mLodScreenSize;
}

void RndGroup::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  if (!mObjects.contains(from)) return;
  AddObject(to, from);
  // Not RemoveObject: mDrawOnly follows the replacement by itself.
  Drop(from);
}

void RndGroup::AddObject(Vtn::Object* object, Vtn::Object* before) {
  if (!object || object == this || mObjects.contains(object)) return;
  if (before) {
    mObjects.insert(mObjects.find(before), object);
    Update();
  } else {
    mObjects.push_back(object);
    Enlist(object);
  }
}

void RndGroup::RemoveObject(Vtn::Object* object) {
  Drop(object);
  if (mDrawOnly.Is(object)) mDrawOnly = nullptr;
}

void RndGroup::ClearObjects() {
  mObjects.clear();
  Update();
}

void RndGroup::Merge(const RndGroup* other) {
  if (!other) return;
  for (Vtn::Object* member : other->mObjects) AddObject(member);
}

void RndGroup::SortDraws() {
  std::vector<RndDrawable*> draws = mDraws.Objects();
  std::ranges::stable_sort(draws, ::SortDraws);
  for (RndDrawable* drawable : draws) mObjects.remove(drawable);
  for (RndDrawable* drawable : draws) mObjects.push_back(drawable);
  UpdateLists();
}

void RndGroup::Update() {
  UpdateLists();
  if (!mDraws.Contains(mDrawOnly.Target())) mDrawOnly = nullptr;
}

void RndGroup::UpdateLists() {
  mAnims.Clear();
  mDraws.Clear();
  for (Vtn::Object* member : mObjects) Enlist(member);
}

void RndGroup::Enlist(Vtn::Object* member) {
  mAnims.Offer(member);
  mDraws.Offer(member);
}

void RndGroup::Drop(const Vtn::Object* member) {
  mObjects.remove(member);
  mDraws.Remove(member);
  mAnims.Remove(member);
}

void RndGroup::SetFrame(float frame, float blend) {
  if (!Showing()) return;
  RndAnimatable::SetFrame(frame, blend);
  mAnims.SetFrame(frame, blend);
}

void RndGroup::ListAnimChildren(std::vector<RndAnimatable*>& children) const {
  mAnims.AppendTo(children);
}

void RndGroup::DrawShowing() {
  if (UsesLod()) {
    if (mLod) mLod->DrawShowing();
    return;
  }
  if (mDraws.Empty()) return;
  const RndEnvironScope lighting(mEnv, &WorldXfm().v);
  if (mDrawOnly) {
    mDrawOnly->Draw();
  } else {
    mDraws.Draw();
  }
}

bool RndGroup::UsesLod() {
  Sphere sphere;
  return mLodScreenSize != 0 && RndCam::sCurrent && MakeWorldSphere(sphere, false) &&
         ScreenSize(sphere, *RndCam::sCurrent) < mLodScreenSize;
}

void RndGroup::ListDrawChildren(std::vector<RndDrawable*>& children) {
  mDraws.AppendTo(children);
  if (mLod) children.push_back(mLod);
}

void RndGroup::UpdateSphere() { SetSphere(mDraws.TotalSphereIn(WorldXfm())); }

bool RndGroup::MakeWorldSphere(Sphere& sphere, bool total) {
  if (!total) return PlaceSphere(GetSphere(), WorldXfm(), sphere);
  sphere = mDraws.TotalSphere();
  return true;
}

RndDrawable* RndGroup::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  return mDraws.Collide(segment, DrawList::Hit::kNearest, distance, plane);
}

void RndGroup::CollideList(const Segment& segment, std::vector<Collision>& hits) {
  if (CollideSphere(segment)) mDraws.CollideList(segment, hits);
}
