#include "game/hud/widgets/SceneEvents.h"

#include <cmath>

#include "engine/obj/Message.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/trigger/EventTrigger.h"

void Fire(EventTrigger* trigger) {
  if (trigger) trigger->Trigger();
}

void Show(RndDrawable* drawable, bool showing) {
  if (drawable) drawable->SetShowing(showing);
}

void ShowFrame(RndAnimatable* anim, float frame) {
  if (anim) anim->SetFrame(frame, 1);
}

void FireRequired(ObjectDir& scene, std::string_view name) { Fire(scene.Find<EventTrigger>(name)); }

void Send(Vtn::Object* target, const Message& msg) {
  if (target) target->Handle(msg, true);
}

Task* SendLater(Vtn::Object* target, const Message& msg, float seconds) {
  if (!target) return nullptr;
  return TheTaskMgr->Start(std::make_unique<MessageTask>(target, msg), kTaskSeconds, seconds);
}

void Cancel(Task* task) {
  if (task) task->Finish();
}

void LoopFromNextBeat(RndAnimatable* anim) {
  if (!anim) return;
  // Or else the new loop would wait for the old one to come round.
  anim->StopAnimation();
  constexpr float kLeadBeats = 0.2f;
  const float beat = TheTaskMgr->Beat();
  float delay = 1 - (beat - std::floor(beat)) - kLeadBeats;
  if (delay < 0) delay += 1;
  anim->Animate(0, true, delay, anim->GetRate(), 0, 1, 0, 1, "loop");
}
