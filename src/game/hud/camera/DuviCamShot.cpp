#include "game/hud/camera/DuviCamShot.h"

#include <algorithm>

#include "engine/char/skeleton/Character.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/trigger/EventTrigger.h"

namespace {

constexpr float kNearPlane = 10;
constexpr float kFarPlane = 10000;
/// What passes between the end of a shot and the start of the next.
constexpr float kCutSeconds = 0.0425f;

/// Moves `object` so that it stands to `to` as it now stands to `from`.
void AdjustIK(RndTransformable* object, RndTransformable* from, RndTransformable* to) {
  if (!object || !from || !to) return;
  RndTransformable* parent = object->TransParent();
  if (object == from) {
    return parent ? object->SetWorldXfm(to->WorldXfm()) : object->SetLocalXfm(to->WorldXfm());
  }
  const Transform world = object->WorldXfm() * Inverse(from->WorldXfm()) * to->WorldXfm();
  object->SetLocalXfm(parent ? world * Inverse(parent->WorldXfm()) : world);
}

/// The shots that `step` leads to from `first`, until it gives null or one that it gave before.
template <class Step>
std::vector<DuviCamShot*> Walk(DuviCamShot* first, Step step) {
  std::vector<DuviCamShot*> shots;
  for (DuviCamShot* shot = first; shot && std::ranges::count(shots, shot) == 0;
       shot = step(*shot)) {
    shots.push_back(shot);
  }
  return shots;
}

}  // namespace

bool DuviCamShot::TimedTrigger::SyncProperty(DataNode& value, DataArray* path, int index,
                                             PropOp op) {
  static const PropertyTable<TimedTrigger> kProperties{
      {"frame", &TimedTrigger::frame},
      {"trigger", &TimedTrigger::trigger},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

DuviCamShot::DuviCamShot() { SetClipPlanes(kNearPlane, kFarPlane); }

DuviCamShot::~DuviCamShot() = default;

DataNode DuviCamShot::Handle(DataArray* msg, bool warn) {
  using Self = DuviCamShot;
  using Trans = RndTransformable;
  static const MessageTable<Self> kMessages{
      {"test_delta", &Self::TestDelta},
      {"duration_seconds", &Self::GetTotalDurationSeconds},
      {"duration", &Self::GetTotalDuration},
      {"initial_shot", &Self::InitialShot},
      {"num_shots", [](Self& self) { return self.Chain().size(); }},
      {"store", &Self::Store},
      {"view", &Self::View},
      {"view_freeze", &Self::ViewFreeze},
      {"stop", &Self::Stop},
      {"add_target",
       [](Self& self, Trans* object) { self.mTargets.emplace_back().UpdateTarget(object); }},
      {"adjust_ik",
       [](Self&, Trans* object, Trans* from, Trans* to) { AdjustIK(object, from, to); }},
  };
  return kMessages.Dispatch<CamShot>(*this, msg, warn);
}

bool DuviCamShot::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviCamShot> kProperties{
      {"targets", &DuviCamShot::mTargets},
      {"triggers", &DuviCamShot::mTriggers, &DuviCamShot::SortTriggers},
      {"next_shot", &DuviCamShot::mNextShot, &DuviCamShot::CheckNextShot},
      {"min_time", &DuviCamShot::mMinTime},
      {"max_time", &DuviCamShot::mMaxTime},
      {"event_at_start", &DuviCamShot::mEventAtStart},
      {"event_at_end", &DuviCamShot::mEventAtEnd},
      {"zero_time", &DuviCamShot::mZeroTime},
      {"fps_override", &DuviCamShot::mFpsOverride},
  };
  return kProperties.Sync<CamShot>(*this, value, path, index, op);
}

void DuviCamShot::Copy(const Vtn::Object* from, CopyType type) {
  CamShot::Copy(from, type);
  const auto* source = dynamic_cast<const DuviCamShot*>(from);
  if (!source) return;
  mTargets = source->mTargets;
  mZeroTime = source->mZeroTime;
  mTriggers = source->mTriggers;
  mNextTrigger = source->mNextTrigger;
  mEventAtStart = source->mEventAtStart;
  mEventAtEnd = source->mEventAtEnd;
  mMinTime = source->mMinTime;
  mMaxTime = source->mMaxTime;
}

void DuviCamShot::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev > 4) CamShot::Load(in);
  mTargets.resize(in.ReadCount(sizeof(Transform)));
  for (Target& target : mTargets) target.Load(in, rev);
  if (rev > 1) in >> mNextShot;
  CheckNextShot();
  if (rev > 3) in >> mZeroTime;
  if (rev <= 4) CamShot::Load(in);
  if (rev == 13) SetPerPixel(in.Get<bool>());

  if (rev > 14) {
    mTriggers.resize(in.ReadCount(2 * sizeof(int32_t)));
    for (TimedTrigger& timed : mTriggers) in >> timed.frame >> timed.trigger;
    SortTriggers();
  }
  if (rev > 15) {
    in >> mEventAtStart >> mEventAtEnd;
  } else if (Type() == "duvi") {
    AdoptOldEvent("event_start", mEventAtStart);
    AdoptOldEvent("event_end", mEventAtEnd);
  }
  if (rev > 17) {
    in >> mMinTime >> mMaxTime;
  } else {
    AdoptOldTime("min_time", mMinTime);
    AdoptOldTime("max_time", mMaxTime);
  }
  if (rev > 20) in >> mFpsOverride;
}

void DuviCamShot::AdoptOldEvent(Symbol name, ObjPtr<EventTrigger>& event) {
  const DataNode* value = GetTypeProps().KeyValue(name);
  if (value && value->Type() == kDataObject) event = value->Obj<EventTrigger>();
  GetTypeProps().ClearKeyValue(name);
}

void DuviCamShot::AdoptOldTime(Symbol name, int& time) {
  const DataNode* value = GetTypeProps().KeyValue(name);
  if (value && value->Type() == kDataInt) time = value->Int();
  GetTypeProps().ClearKeyValue(name);
}

void DuviCamShot::StartAnim() {
  for (Target& target : mTargets) target.Start();
  if (mEventAtStart) mEventAtStart->Trigger();
  TheRnd->SetTriFrameRendering(mFpsOverride && mShotLOD);
  mNextTrigger = 0;
  mLastFrame = kBeforeAnyFrame;
  CamShot::StartAnim();
}

void DuviCamShot::SetFrame(float frame, float blend) {
  for (Target& target : mTargets) target.SetFrame(frame);
  if (frame < mLastFrame) ResetCurTrigger(frame);
  while (mNextTrigger < mTriggers.size() && frame > mTriggers[mNextTrigger].frame) {
    if (EventTrigger* trigger = mTriggers[mNextTrigger++].trigger) trigger->Trigger();
  }
  mLastFrame = frame;
  CamShot::SetFrame(frame, blend);
}

void DuviCamShot::EndAnim() {
  for (Target& target : mTargets) target.End();
  if (mEventAtEnd) mEventAtEnd->Trigger();
  CamShot::EndAnim();
}

void DuviCamShot::SortTriggers() {
  std::ranges::stable_sort(mTriggers, {}, &TimedTrigger::frame);
  ResetCurTrigger(mLastFrame);
}

void DuviCamShot::ResetCurTrigger(float frame) {
  mNextTrigger =
      std::ranges::lower_bound(mTriggers, frame, {}, &TimedTrigger::frame) - mTriggers.begin();
}

bool DuviCamShot::TestDelta(float value) const {
  return (mMinTime == 0 || value >= static_cast<float>(mMinTime)) &&
         (mMaxTime == 0 || value <= static_cast<float>(mMaxTime));
}

std::vector<DuviCamShot*> DuviCamShot::Chain() {
  return Walk(this, [](DuviCamShot& shot) { return shot.mNextShot.Get(); });
}

float DuviCamShot::GetTotalDuration() {
  float frames = 0;
  for (DuviCamShot* shot : Chain()) frames += shot->EndFrame();
  return frames;
}

float DuviCamShot::GetTotalDurationSeconds() {
  float seconds = 0;
  for (const DuviCamShot* shot : Chain()) seconds += shot->GetDurationSeconds() + kCutSeconds;
  return seconds;
}

void DuviCamShot::CheckNextShot() {
  if (Chain().back()->mNextShot == this) mNextShot = nullptr;
}

DuviCamShot* DuviCamShot::PreviousShot() const {
  for (const ObjRef* ref : Refs()) {
    auto* holder = dynamic_cast<DuviCamShot*>(ref->RefOwner());
    if (holder && holder->mNextShot == this) return holder;
  }
  return nullptr;
}

DuviCamShot* DuviCamShot::InitialShot() {
  return Walk(this, [](DuviCamShot& shot) { return shot.PreviousShot(); }).back();
}

void DuviCamShot::Store() {
  for (Target& target : mTargets) target.Store();
}

void DuviCamShot::View() {
  for (Target& target : mTargets) {
    target.Place();
    target.Freeze(false);
  }
  StartAnim();
}

void DuviCamShot::ViewFreeze() {
  View();
  // The characters take their first pose with no time passing.
  TheTaskMgr->SetSecondsAndBeat(TheTaskMgr->VideoSeconds(), TheTaskMgr->Beat(), false);
  for (Target& target : mTargets) {
    if (Character* character = target.GetCharacter()) character->Poll();
    target.Freeze(true);
  }
}

void DuviCamShot::Stop() {
  for (Target& target : mTargets) target.Freeze(true);
}
