// The entries of an event trigger's lists.

#include "engine/obj/Message.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/trigger/EventTrigger.h"

bool EventTrigger::Anim::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Anim> kProperties{
      {"anim", &Anim::anim, &Anim::ResetAnim},
      {"blend", &Anim::blend},
      {"wait", &Anim::wait},
      {"delay", &Anim::delay},
      {"enable", &Anim::enable},
      {"rate", &Anim::rate},
      {"start", &Anim::start},
      {"end", &Anim::end},
      {"period", &Anim::period},
      {"scale", &Anim::scale},
      {"type", &Anim::type},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void EventTrigger::Anim::Play() const {
  if (!anim) return;
  if (enable) {
    anim->Animate(blend, wait, delay, rate, start, end, period, scale, type);
  } else {
    anim->Animate(blend, wait, delay);
  }
}

void EventTrigger::Anim::ResetAnim() {
  if (!anim) return;
  rate = anim->GetRate();
  start = anim->StartFrame();
  end = anim->EndFrame();
  period = 0;
  scale = 1;
  type = anim->Loop() ? "loop" : "range";
}

bool EventTrigger::ProxyCall::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ProxyCall> kProperties{
      {"proxy", &ProxyCall::proxy, [](ProxyCall& self) { self.call = {}; }},
      {"call", &ProxyCall::call},
      {"event", &ProxyCall::event},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool EventTrigger::HideDelay::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<HideDelay> kProperties{
      {"hide", &HideDelay::hide},
      {"delay", &HideDelay::delay},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void EventTrigger::HideDelay::Start() const {
  if (!hide) return;
  if (delay == 0) return hide->SetShowing(false);
  auto task = std::make_unique<MessageTask>(hide.Target(), Message("set_showing", false));
  TheTaskMgr->Start(std::move(task), kTaskSeconds, delay);
}
