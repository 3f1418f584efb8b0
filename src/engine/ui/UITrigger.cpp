#include "engine/ui/UITrigger.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIComponent.h"

namespace {

/// A player who waits longer than this takes the game to have hung.
constexpr float kLongestBlockSeconds = 5;

float LengthInFrames(const EventTrigger::Anim& entry) {
  if (!entry.anim) return 0;
  if (entry.period != 0) return entry.period;
  const float frames = std::abs(entry.anim->EndFrame() - entry.anim->StartFrame());
  return entry.scale != 0 ? frames / entry.scale : frames;
}

}  // namespace

DataNode UITrigger::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UITrigger> kMessages{{"end_time", &UITrigger::mEndTime}};
  return kMessages.Dispatch<EventTrigger>(*this, msg, warn);
}

bool UITrigger::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<UITrigger> kProperties{
      {"block_transition", &UITrigger::mBlockTransition},
  };
  return kProperties.Sync<EventTrigger>(*this, value, path, index, op);
}

void UITrigger::Copy(const Vtn::Object* from, CopyType type) {
  EventTrigger::Copy(from, type);
  if (const auto* source = dynamic_cast<const UITrigger*>(from)) {
    mBlockTransition = source->mBlockTransition;
  }
}

void UITrigger::Load(BinStream& in) {
  if (in.Get<int32_t>() >= 1) {
    EventTrigger::Load(in);
  } else {
    LoadAsComponent(in);
  }
  in >> mBlockTransition;
}

/// The first triggers were components, with one event and one animation.
void UITrigger::LoadAsComponent(BinStream& in) {
  New<UIComponent>()->Load(in);
  UnregisterEvents();
  TriggerEvents() = {in.Get<Symbol>()};
  RegisterEvents();
  Anims().clear();
  in >> Anims().emplace_back().anim;
}

void UITrigger::Trigger() {
  EventTrigger::Trigger();
  float frames = 0;
  for (const Anim& entry : Anims()) frames = std::max(frames, LengthInFrames(entry));
  const float seconds = frames / kAnimFramesPerSecond;
  if (mBlockTransition && seconds > kLongestBlockSeconds) {
    Warn("%s holds the transition up for %.1f seconds", PathName(this), seconds);
  }
  mEndTime = TheTaskMgr->UISeconds() + seconds;
}

DataArray* UITrigger::SupportedEvents() {
  return SystemConfig("objects", StaticClassName(), "supported_events")->Array(1);
}

void UITrigger::CheckAnims() {
  for (Anim& entry : Anims()) {
    entry.rate = RndAnimatable::k30FpsUI;
    if (entry.anim) entry.anim->SetRate(RndAnimatable::k30FpsUI);
  }
}

void UITrigger::Enter() {
  mStartTime = TheTaskMgr->UISeconds();
  mEndTime = 0;
}

bool UITrigger::IsBlocking() {
  const float now = TheTaskMgr->UISeconds();
  if (now < mStartTime) mEndTime = 0;
  return mBlockTransition && mEndTime != 0 && now < mEndTime;
}
