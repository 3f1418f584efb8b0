#include "engine/rnd/anim/RndPropAnim.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjUtil.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/system/Debug.h"

namespace {

/// Before this, a track's record did not say what it animates.
constexpr int kFirstRevWithTargets = 7;

/// Both ends are included, which is what lets a key at the very first frame fire.
void FireEvents(const ObjKeys& events, float from, float to) {
  for (size_t i = 0; i < events.size() && events[i].frame <= to; ++i) {
    if (events[i].frame < from) continue;
    if (auto* trigger = dynamic_cast<EventTrigger*>(events[i].value.Get())) trigger->Trigger();
  }
}

}  // namespace

DataNode RndPropAnim::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndPropAnim>::DispatchToBases<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

void RndPropAnim::Copy(const Vtn::Object* from, CopyType type) {
  if (from == this) return;
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  mLastFrame = Frame();
  RemoveKeys();
  const auto* source = dynamic_cast<const RndPropAnim*>(from);
  if (!source) return;
  for (const auto& track : source->mTracks) {
    AddKeys(track->Target(), track->Prop(), track->KeysType())->Copy(*track);
  }
}

void RndPropAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  mLastFrame = Frame();
  RemoveKeys();
  if (rev < kFirstRevWithTargets) Warn("%s is too old to animate anything", PathName(this));
  for (int left = in.ReadCount(2 * sizeof(int32_t)); left > 0; --left) {
    const auto type = in.GetEnum(PropKeys::kVector3);
    if (in.Fail()) return;
    AddKeys(nullptr, nullptr, type)->Load(in, rev);
  }
}

void RndPropAnim::Replace(Vtn::Object* from, Vtn::Object* to) {
  std::erase_if(mTracks, [from, to](const auto& track) {
    if (track->Target() != from) return false;
    track->SetTarget(to);
    return !to;
  });
}

void RndPropAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  const float lastFrame = std::exchange(mLastFrame, frame);
  for (size_t i = 0; i < mTracks.size(); ++i) {
    const std::shared_ptr<PropKeys> track = mTracks[i];
    if (track->Exception() == PropKeys::kDirEvent && frame != lastFrame) {
      if (const ObjKeys* events = track->AsObjectKeys()) FireEvents(*events, lastFrame, frame);
    }
    track->SetFrame(frame);
  }
}

float RndPropAnim::EndFrame() {
  float end = 0;
  for (const auto& track : mTracks) end = std::max(end, track->EndFrame());
  return end;
}

void RndPropAnim::SetKey(float frame) {
  for (const auto& track : mTracks) track->SetKey(frame);
}

PropKeys* RndPropAnim::AddKeys(Vtn::Object* target, DataArray* path, PropKeys::AnimKeysType type) {
  if (PropKeys* known = GetKeys(target, path)) return known;
  std::unique_ptr<PropKeys> track = PropKeys::Create(type, this, target);
  if (!track) return nullptr;
  track->SetProp(path);
  return mTracks.emplace_back(std::move(track)).get();
}

PropKeys* RndPropAnim::GetKeys(const Vtn::Object* target, const DataArray* path) const {
  if (!target) return nullptr;
  for (const auto& track : mTracks) {
    if (track->Target() == target && PropPathCompare(track->Prop(), path)) return track.get();
  }
  return nullptr;
}

void RndPropAnim::RemoveKeys() {
  // A track that is being played outlives the list, and would not hear of its target's death.
  for (const auto& track : mTracks) track->SetTarget(nullptr);
  mTracks.clear();
}
