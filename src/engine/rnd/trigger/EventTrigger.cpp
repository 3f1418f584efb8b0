#include "engine/rnd/trigger/EventTrigger.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/MsgSource.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/trigger/TriggerSound.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFunc.h"

namespace {

/// The message as which the events of each EventList arrive.
constexpr const char* kEventMessages[] = {"trigger", "enable", "disable", "wait_for"};

constexpr int kMaxPickListSize = 512;

/// Whether an entry of a script type is a handler without arguments.
bool IsHandler(const DataNode& entry) {
  const DataArray* array = entry.Type() == kDataArray ? entry.LiteralArray() : nullptr;
  return array && array->Size() >= 2 && array->Type(1) == kDataCommand;
}

}  // namespace

void EventTrigger::Init() {
  Register<EventTrigger>();
  DataRegisterFunc("cleanup_triggers", [](DataArray* call) {
    Cleanup(call->Obj<ObjectDir>(1));
    return DataNode();
  });
}

void EventTrigger::Terminate() { DataUnregisterFunc("cleanup_triggers"); }

DataNode EventTrigger::Handle(DataArray* msg, bool warn) {
  static const MessageTable<EventTrigger> kMessages{
      {"trigger", &EventTrigger::OnTrigger},
      {"enable", [](EventTrigger& self) { self.mEnabled = true; }},
      {"disable", [](EventTrigger& self) { self.mEnabled = false; }},
      {"wait_for", &EventTrigger::OnWaitFor},
      {"proxy_calls", &EventTrigger::OnProxyCalls},
      {"validate", &EventTrigger::OnValidate},
      {"supported_events", &EventTrigger::SupportedEvents},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

template <EventTrigger::EventList kList>
bool EventTrigger::SyncEvents(DataNode& value, DataArray* path, int index, PropOp op) {
  if (!IsReadOp(op)) UnregisterEvents();
  const bool synced = PropSync(mEvents[kList], value, path, index, op);
  if (!IsReadOp(op)) RegisterEvents();
  return synced;
}

bool EventTrigger::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<EventTrigger> kProperties{
      {"trigger_events", &EventTrigger::SyncEvents<kTriggerEvents>},
      {"enable_events", &EventTrigger::SyncEvents<kEnableEvents>},
      {"disable_events", &EventTrigger::SyncEvents<kDisableEvents>},
      {"wait_for_events", &EventTrigger::SyncEvents<kWaitForEvents>},
      {"anims", &EventTrigger::mAnims, &EventTrigger::CheckAnims},
      {"proxy_calls", &EventTrigger::mProxyCalls},
      {"sounds", &EventTrigger::mSounds},
      {"shows", &EventTrigger::mShows},
      {"hide_delays", &EventTrigger::mHideDelays},
      {"next_link", &EventTrigger::mNextLink},
      {"trigger_order", &EventTrigger::mTriggerOrder},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void EventTrigger::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const EventTrigger*>(from);
  if (!source) return;
  UnregisterEvents();
  mEvents = source->mEvents;
  mAnims = source->mAnims;
  mProxyCalls = source->mProxyCalls;
  mSounds = source->mSounds;
  mShows = source->mShows;
  mHideDelays = source->mHideDelays;
  mNextLink = source->mNextLink;
  mTriggerOrder = source->mTriggerOrder;
  RegisterEvents();
}

void EventTrigger::RegisterEvents() {
  auto* source = dynamic_cast<MsgSource*>(Dir());
  if (!source) return;
  for (int list = 0; list < kNumEventLists; ++list) {
    for (const Symbol event : mEvents[list]) source->AddSink(this, event, kEventMessages[list]);
  }
  mEnabled = true;
}

void EventTrigger::UnregisterEvents() {
  auto* source = dynamic_cast<MsgSource*>(Dir());
  if (!source) return;
  for (const std::vector<Symbol>& events : mEvents) {
    for (const Symbol event : events) source->RemoveSink(this, event);
  }
}

void EventTrigger::OnTrigger() {
  if (!mEnabled) return;
  if (mEvents[kWaitForEvents].empty()) {
    Trigger();
  } else {
    mArmed = true;
  }
}

void EventTrigger::OnWaitFor() {
  if (mArmed) Trigger();
}

void EventTrigger::Trigger() {
  mArmed = false;
  (mNextLink ? ChooseAlternative() : this)->TriggerSelf();
}

EventTrigger* EventTrigger::ChooseAlternative() {
  std::vector<EventTrigger*> chain;
  for (EventTrigger* link = this; link && !std::ranges::count(chain, link);
       link = link->mNextLink) {
    chain.push_back(link);
  }
  const int count = std::ssize(chain);
  mLastAlternative =
      mTriggerOrder == kOrderInTurn ? (mLastAlternative + 1) % count : RandomInt(0, count);
  return chain[mLastAlternative];
}

void EventTrigger::TriggerSelf() {
  for (const Anim& anim : mAnims) anim.Play();
  for (const ProxyCall& call : mProxyCalls) CallProxy(call);
  for (TriggerSound* sound : mSounds) {
    if (sound) sound->PlayTriggered();
  }
  for (RndDrawable* drawable : mShows) {
    if (drawable) drawable->SetShowing(true);
  }
  for (const HideDelay& hide : mHideDelays) hide.Start();
  if (TypeDef()) HandleType(Message("trigger"));
}

void EventTrigger::CallProxy(const ProxyCall& call) {
  if (!call.proxy) return;
  if (!call.call.Null()) call.proxy->Handle(Message(call.call), true);
  if (!call.event) return;
  if (mFiringProxyEvent) return Warn("%s fires itself through its proxy calls", PathName(this));
  const ScopedValue firing(mFiringProxyEvent, true);
  call.event->Trigger();
}

DataArray* EventTrigger::SupportedEvents() {
  const Symbol name = StaticClassName();
  const DataArray* entry = Type() == "endgame_action"
                               ? SystemConfig("objects", name, "types", Type(), "supported_events")
                               : SystemConfig("objects", name, "supported_events");
  return entry->Array(1);
}

/// The handlers of the proxy whose call is being edited, at (proxy_calls index call).
DataArrayPtr EventTrigger::OnProxyCalls() const {
  const DataArrayPtr path = DataVariable("vesk_prop_path").Array()->Clone(false);
  path->Node(2) = Symbol("proxy");
  const auto* proxy = Property(path).Obj<ObjectDir>();
  DataArrayPtr names = DataArray::Of({Symbol()});
  if (!proxy || !proxy->TypeDef()) return names;
  for (const DataNode& entry : proxy->TypeDef()->Nodes(1)) {
    if (IsHandler(entry) && names->Size() < kMaxPickListSize) {
      names->Append(entry.LiteralArray()->Node(0));
    }
  }
  return names;
}

/// Reports animations that would cut each other short.
void EventTrigger::OnValidate() const {
  for (auto first = mAnims.begin(); first != mAnims.end(); ++first) {
    const Vtn::Object* target = first->anim ? first->anim->AnimTarget() : nullptr;
    if (!target || first->OneShot()) continue;
    for (auto later = std::next(first); later != mAnims.end(); ++later) {
      if (!later->anim || later->anim->AnimTarget() != target) continue;
      Warn("%s plays both %s and %s on %s", PathName(this), first->anim->Name(),
           later->anim->Name(), target->Name());
    }
  }
}
