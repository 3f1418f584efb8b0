// {cleanup_triggers dir}: the same effects from fewer objects.

#include <algorithm>

#include "engine/obj/ObjDirItr.h"
#include "engine/os/file/Path.h"
#include "engine/rnd/anim/RndAnimFilter.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/rnd/trigger/TriggerSound.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"

namespace {

bool CanFold(const RndAnimFilter& filter, const Vtn::Object* trigger) {
  const auto isForeign = [trigger](const ObjRef* ref) {
    return ref->RefOwner() && ref->RefOwner() != trigger;
  };
  return filter.GetType() != RndAnimFilter::kBackAndForth &&
         std::ranges::none_of(filter.Refs(), isForeign);
}

void Fold(const RndAnimFilter& filter, EventTrigger::Anim& entry) {
  entry.anim = filter.Anim();
  entry.enable = true;
  entry.rate = filter.GetRate();
  entry.start = filter.Start();
  entry.end = filter.End();
  entry.period = filter.Period();
  entry.scale = filter.Property("scale").Float();
  entry.type = filter.GetType() == RndAnimFilter::kLoop ? "loop" : "range";
}

template <class List>
void MoveReversed(List& from, List& to) {
  for (; !from.empty(); from.pop_back()) to.push_back(from.back());
}

}  // namespace

void EventTrigger::Cleanup(ObjectDir* dir) {
  std::vector<EventTrigger*> kept;
  for (EventTrigger* trigger : ObjDirItr<EventTrigger>(dir, true)) {
    trigger->NormalizeEventNames();
    trigger->FoldFilters();
  }
  for (EventTrigger* trigger : ObjDirItr<EventTrigger>(dir, true)) {
    const auto twin = std::ranges::find(kept, trigger->mEvents, &EventTrigger::mEvents);
    if (twin == kept.end()) {
      kept.push_back(trigger);
    } else if (*twin != trigger) {
      Warn("Combining %s with %s", trigger->Name(), (*twin)->Name());
      (*twin)->Absorb(*trigger);
      delete trigger;
    }
  }
}

void EventTrigger::NormalizeEventNames() {
  const ScopedValue keepEnabled(mEnabled, mEnabled);
  UnregisterEvents();
  for (Symbol& event : mEvents[kTriggerEvents]) {
    String name(event.View());
    FileNormalizePath(name);
    event = name;
  }
  RegisterEvents();
}

void EventTrigger::FoldFilters() {
  std::vector<RndAnimFilter*> filters;
  for (const Anim& entry : mAnims) {
    auto* filter = dynamic_cast<RndAnimFilter*>(entry.anim.Get());
    if (filter && CanFold(*filter, this) && !std::ranges::count(filters, filter)) {
      filters.push_back(filter);
    }
  }
  for (RndAnimFilter* filter : filters) {
    for (Anim& entry : mAnims) {
      if (entry.anim == filter) Fold(*filter, entry);
    }
    delete filter;
  }
}

void EventTrigger::Absorb(EventTrigger& other) {
  MoveReversed(other.mAnims, mAnims);
  MoveReversed(other.mSounds, mSounds);
  MoveReversed(other.mShows, mShows);
  MoveReversed(other.mHideDelays, mHideDelays);
  MoveReversed(other.mProxyCalls, mProxyCalls);
  // Inheriting subscriptions that this trigger already has would make it fire twice.
  if (other.Dir() == Dir()) other.UnregisterEvents();
  other.ReplaceRefs(this);
}
