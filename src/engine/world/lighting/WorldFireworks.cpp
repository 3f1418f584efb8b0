#include "engine/world/lighting/WorldFireworks.h"

#include "engine/math/Rand.h"
#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/world/lighting/Rocket.h"

namespace {

Vtn::Color RandomColor(const Vtn::Color& low, const Vtn::Color& high) {
  Vtn::Color color;
  color.a = RandomFloat(low.a, high.a);
  color.b = RandomFloat(low.b, high.b);
  color.g = RandomFloat(low.g, high.g);
  color.r = RandomFloat(low.r, high.r);
  return color;
}

}  // namespace

void WorldFireworks::DrawClass() {
  if (const auto pool = RocketPool::Existing()) pool->DrawFlares();
}

WorldFireworks::WorldFireworks() = default;

WorldFireworks::~WorldFireworks() { FreeRockets(); }

void WorldFireworks::InitResources() {
  if (mPool) return;
  mPool = RocketPool::Share(mResources);
  // The venue is taken to the device while it loads, but these are no part of it.
  if (mPool) TheRnd->Handle(Message("prepare", mResources.Get()), false);
}

void WorldFireworks::FreeRockets() {
  while (!mRockets.empty()) mPool->FreeRocket(mRockets, mRockets.begin());
}

void WorldFireworks::Launch() {
  const Vtn::Color start = RandomColor(mStartColorLow, mStartColorHigh);
  const Vtn::Color end = RandomColor(mEndColorLow, mEndColorHigh);
  Rocket* rocket = mPool ? mPool->AllocateRocket(mRockets) : nullptr;
  if (!rocket) return;
  if (mLaunchSeq) mLaunchSeq->Play();
  rocket->Launch(WorldXfm(), start, end, TheTaskMgr->VideoSeconds());
}

void WorldFireworks::Enter() {
  RndPollable::Enter();
  FreeRockets();
}

void WorldFireworks::Poll() {
  for (auto next = mRockets.begin(); next != mRockets.end();) {
    const auto rocket = next++;
    if (rocket->Advance(TheTaskMgr->VideoSeconds(), TheTaskMgr->DeltaSeconds())) {
      if (mExplodeSeq) mExplodeSeq->Play();
    } else if (rocket->Finished()) {
      mPool->FreeRocket(mRockets, rocket);
    }
  }
}

bool WorldFireworks::MakeWorldSphere(Sphere& sphere, bool) {
  sphere = {WorldXfm().v, mPool ? mPool->Config().maxRadius : 0};
  return true;
}

void WorldFireworks::DrawShowing() {
  if (TheRnd->GetDrawMode() != Rnd::kDrawNormal) return;
  for (Rocket& rocket : mRockets) rocket.Draw();
}

void WorldFireworks::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void WorldFireworks::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndDrawable::Load(in);
  RndTransformable::Load(in);
  in >> mStartColorLow >> mStartColorHigh >> mEndColorLow >> mEndColorHigh >> mResources;
  if (rev >= 1) in >> mLaunchSeq;
  if (rev == 1) in.ReadName();
  if (rev >= 2) in >> mExplodeSeq;
}

void WorldFireworks::PostLoad(BinStream&) {
  mResources.Finish();
  InitResources();
}

void WorldFireworks::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const WorldFireworks*>(from);
  if (!source) return;
  mStartColorLow = source->mStartColorLow;
  mStartColorHigh = source->mStartColorHigh;
  mEndColorLow = source->mEndColorLow;
  mEndColorHigh = source->mEndColorHigh;
  mLaunchSeq = source->mLaunchSeq;
  mExplodeSeq = source->mExplodeSeq;
  mResources = source->mResources.Get();
  InitResources();
}

DataNode WorldFireworks::Handle(DataArray* msg, bool warn) {
  static const MessageTable<WorldFireworks> kMessages{
      {"launch", &WorldFireworks::Launch},
  };
  return kMessages.Dispatch<RndDrawable, RndTransformable, RndPollable, Vtn::Object>(*this, msg,
                                                                                     warn);
}

bool WorldFireworks::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldFireworks> kProperties{
      {"start_color_low", &WorldFireworks::mStartColorLow},
      {"start_color_high", &WorldFireworks::mStartColorHigh},
      {"end_color_low", &WorldFireworks::mEndColorLow},
      {"end_color_high", &WorldFireworks::mEndColorHigh},
      {"launch_seq", &WorldFireworks::mLaunchSeq},
      {"explode_seq", &WorldFireworks::mExplodeSeq},
      {"resources", &WorldFireworks::mResources, &WorldFireworks::InitResources},
  };
  return kProperties.Sync<RndTransformable, RndDrawable>(*this, value, path, index, op);
}
