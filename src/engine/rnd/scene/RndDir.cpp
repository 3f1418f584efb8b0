#include "engine/rnd/scene/RndDir.h"

#include <unordered_set>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "engine/rnd/trigger/EventTrigger.h"

namespace {

/// The scene's objects of class T, without those that another of them lists as its children.
template <class T, class ListChildren>
std::vector<T*> TopLevelObjects(RndDir* scene, ListChildren listChildren) {
  std::vector<T*> objects;
  std::vector<T*> children;
  for (T* object : ObjDirItr<T>(scene, true)) {
    if (object == scene) continue;
    objects.push_back(object);
    (object->*listChildren)(children);
  }
  const std::unordered_set<T*> taken(children.begin(), children.end());
  std::erase_if(objects, [&](T* object) { return taken.contains(object); });
  return objects;
}

void ShowObjects(const DataArray* objects, bool show) {
  for (int i = 0; i < objects->Size(); ++i) {
    if (auto* drawable = objects->Obj<RndDrawable>(i)) drawable->SetShowing(show);
  }
}

}  // namespace

RndDir::RndDir() = default;

RndDir::~RndDir() = default;

DataNode RndDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndDir> kMessages{
      {"show_objects",
       [](RndDir&, const DataArrayPtr& objects, bool show) { ShowObjects(objects, show); }},
      {"supported_events", &RndDir::SupportedEvents},
  };
  return kMessages
      .Dispatch<RndAnimatable, RndDrawable, RndTransformable, RndPollable, ObjectDir, MsgSource>(
          *this, msg, warn);
}

/// The empty symbol, and then each list of events that one of the scene's triggers supports.
DataArrayPtr RndDir::SupportedEvents() {
  DataArrayPtr events = DataArray::Of({Symbol()});
  std::unordered_set<const DataArray*> seen;
  for (EventTrigger* trigger : ObjDirItr<EventTrigger>(this, true)) {
    const DataArray* supported = trigger->SupportedEvents();
    if (!supported || !seen.insert(supported).second) continue;
    for (const DataNode& event : supported->Nodes()) events->Append(event);
  }
  return events;
}

bool RndDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndDir> kProperties{
      {"environ", &RndDir::mEnv},
      {"polls", [](RndDir& self) { return self.mPolls.Slots(); },
       [](RndDir& self, const std::vector<RndPollable*>& polls) { self.mPolls.Assign(polls); }},
      {"test_event", &RndDir::mTestEvent},
  };
  return kProperties.Sync<ObjectDir, RndTransformable, RndDrawable, RndAnimatable>(*this, value,
                                                                                   path, index, op);
}

void RndDir::Copy(const Vtn::Object* from, CopyType type) {
  ObjectDir::Copy(from, type);
  RndAnimatable::Copy(from, type);
  RndDrawable::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const RndDir*>(from);
  if (!source || type == kCopyMerge) return;
  mEnv = source->mEnv;
  mTestEvent = source->mTestEvent;
}

void RndDir::PreLoad(BinStream& in) {
  mLoadRev = in.Get<int32_t>();
  ObjectDir::PreLoad(in);
}

void RndDir::PostLoad(BinStream& in) {
  const int rev = mLoadRev;
  ObjectDir::PostLoad(in);
  RndAnimatable::Load(in);
  RndDrawable::Load(in);
  if (rev >= 1) RndTransformable::Load(in);
  if (rev >= 2) {
    ObjPtr<RndEnviron> env(this);
    in >> env;
    if (!gLoadingProxyFromDisk) mEnv = env;
  }
  if (rev >= 3 && rev != 9) in >> mTestEvent;
  if (rev >= 4 && rev <= 8) {
    Symbol unused;
    in >> unused >> unused;
  }
  if (rev >= 5 && rev <= 7) Vtn::Object::New<RndPostProc>()->LoadRev(in, rev);
}

void RndDir::Export(DataArray* msg, bool toOwner) {
  MsgSource::Export(msg, toOwner);
  for (ObjectDir* subDir : SubDirs()) {
    if (auto* source = dynamic_cast<MsgSource*>(subDir)) source->Export(msg, false);
  }
}

void RndDir::SetEnv(RndEnviron* env) { mEnv = env; }

void RndDir::SyncObjects() {
  ClearLists();
  if (IsSubDir()) return;

  auto draws = TopLevelObjects<RndDrawable>(this, &RndDrawable::ListDrawChildren);
  std::ranges::stable_sort(draws, SortDraws);
  mDraws.Assign(draws);
  SyncPreClearDraws();

  mAnims.Assign(TopLevelObjects<RndAnimatable>(this, &RndAnimatable::ListAnimChildren));

  auto polls = TopLevelObjects<RndPollable>(this, &RndPollable::ListPollChildren);
  std::ranges::stable_sort(polls, SortPolls);
  mPolls.Assign(polls);

  if (IsProxy()) ChainSource(dynamic_cast<MsgSource*>(Dir()));
  ObjectDir::SyncObjects();
}

void RndDir::SyncPreClearDraws() {
  for (RndTexRenderer* renderer : ObjDirItr<RndTexRenderer>(this, true)) {
    renderer->UpdatePreClearState();
  }
}

void RndDir::SetSubDir() {
  ObjectDir::SetSubDir();
  ClearLists();
}

void RndDir::ClearLists() {
  mDraws.Clear();
  mAnims.Clear();
  mPolls.Clear();
}

void RndDir::RemovingObject(Vtn::Object* object) {
  ObjectDir::RemovingObject(object);
  mDraws.Remove(object);
  mPolls.Remove(object);
  mAnims.Remove(object);
}

void RndDir::Poll() {
  if (!Showing()) return;
  mPolls.ForEach([](RndPollable& pollable) { pollable.Poll(); });
  mCustomPolls.ForEach([](RndPollable& pollable) { pollable.Poll(); });
}

void RndDir::Enter() {
  mPolls.ForEach([](RndPollable& pollable) { pollable.Enter(); });
  RndPollable::Enter();
}

void RndDir::Exit() {
  mPolls.ForEach([](RndPollable& pollable) { pollable.Exit(); });
  RndPollable::Exit();
}

void RndDir::ListPollChildren(std::vector<RndPollable*>& children) const {
  if (!IsProxy()) mPolls.AppendTo(children);
}

void RndDir::AddCustomPoll(RndPollable* pollable) {
  if (!mCustomPolls.Contains(pollable)) mCustomPolls.Offer(pollable);
}

void RndDir::SetFrame(float frame, float blend) {
  if (!Showing()) return;
  RndAnimatable::SetFrame(frame, blend);
  mAnims.SetFrame(frame, blend);
}

void RndDir::ListAnimChildren(std::vector<RndAnimatable*>& children) const {
  if (!IsProxy()) mAnims.AppendTo(children);
}

void RndDir::DrawShowing() {
  if (mDraws.Empty()) return;
  const RndEnvironScope lighting(mEnv, &WorldXfm().v);
  mDraws.Draw();
}

void RndDir::ListDrawChildren(std::vector<RndDrawable*>& children) {
  if (!IsProxy()) mDraws.AppendTo(children);
}

void RndDir::UpdateSphere() { SetSphere(mDraws.TotalSphereIn(WorldXfm())); }

bool RndDir::MakeWorldSphere(Sphere& sphere, bool total) {
  if (!total) return PlaceSphere(GetSphere(), WorldXfm(), sphere);
  sphere = mDraws.TotalSphere();
  return true;
}

RndDrawable* RndDir::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  if (!IsProxy()) return mDraws.Collide(segment, DrawList::Hit::kNearest, distance, plane);
  return mDraws.Collide(segment, DrawList::Hit::kFirstFound, distance, plane) ? this : nullptr;
}

void RndDir::CollideList(const Segment& segment, std::vector<Collision>& hits) {
  if (IsProxy()) {
    RndDrawable::CollideList(segment, hits);
  } else if (CollideSphere(segment)) {
    mDraws.CollideList(segment, hits);
  }
}
