// An event trigger's scene record.

#include "engine/rnd/anim/ReadObject.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/rnd/trigger/TriggerSound.h"

namespace {

template <class Entry>
void LoadEntries(BinStream& in, ObjList<Entry>& entries, int rev) {
  entries.resize(in.ReadCount(2 * sizeof(int32_t)));
  for (Entry& entry : entries) entry.Load(in, rev);
}

void RemoveNullEvents(std::vector<Symbol>& events) { std::erase(events, Symbol()); }

}  // namespace

void EventTrigger::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  UnregisterEvents();
  if (rev >= 10) {
    in >> mEvents[kTriggerEvents];
  } else if (rev >= 7) {
    mEvents[kTriggerEvents] = {in.Get<Symbol>()};
    RemoveNullEvents(mEvents[kTriggerEvents]);
  }
  if (rev >= 7) LoadEffects(in, rev);
  if (rev >= 3) in >> mEvents[kEnableEvents] >> mEvents[kDisableEvents];
  if (rev >= 6) in >> mEvents[kWaitForEvents];
  if (rev >= 7) in >> mNextLink;
  if (rev >= 8) LoadEntries(in, mProxyCalls, rev);
  if (rev >= 12) in >> mTriggerOrder;
  if (rev < 10) {
    for (const EventList list : {kEnableEvents, kDisableEvents, kWaitForEvents}) {
      RemoveNullEvents(mEvents[list]);
    }
  }
  RegisterEvents();
}

void EventTrigger::LoadEffects(BinStream& in, int rev) {
  LoadEntries(in, mAnims, rev);
  in >> mSounds >> mShows;
  if (rev >= 9) return LoadEntries(in, mHideDelays, rev);
  ObjPtrList<RndDrawable> hides(this);
  in >> hides;
  mHideDelays.clear();
  for (RndDrawable* drawable : hides) mHideDelays.emplace_back().hide = drawable;
}

void EventTrigger::Anim::Load(BinStream& in, int rev) {
  in >> anim >> blend >> wait >> delay;
  if (rev < 10) return ResetAnim();
  in >> enable >> rate >> start >> end >> period >> type >> scale;
}

void EventTrigger::ProxyCall::Load(BinStream& in, int rev) {
  in >> proxy >> call;
  if (rev >= 11) event = ReadObject<EventTrigger>(in, event.RefOwner(), proxy);
}

void EventTrigger::HideDelay::Load(BinStream& in, int) { in >> hide >> delay; }
