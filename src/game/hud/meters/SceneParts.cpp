#include "game/hud/meters/SceneParts.h"

#include <algorithm>

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/system/Debug.h"

void SceneParts::Fire(std::string_view trigger) {
  if (auto* part = Find<EventTrigger>(trigger)) part->Trigger();
}

void SceneParts::Show(std::string_view drawable, bool showing) {
  if (auto* part = Find<RndDrawable>(drawable)) part->SetShowing(showing);
}

void SceneParts::SetFrame(std::string_view animatable, float frame) {
  if (auto* part = Find<RndAnimatable>(animatable)) part->SetFrame(frame, 1);
}

Vtn::Object* SceneParts::GameMode() const { return mScene.FindObject("gamemode", true); }

bool SceneParts::ModeFlag(Symbol property) const {
  const Vtn::Object* mode = GameMode();
  return mode && mode->Property(property).Bool();
}

void SceneParts::ReportMissing(std::string_view name) {
  if (std::ranges::find(mMissing, name) != mMissing.end()) return;
  mMissing.emplace_back(name);
  Warn("Couldn't find %s in %s", name, PathName(&mScene));
}

float SongFrame() { return TheTaskMgr->VideoSeconds() * kAnimFramesPerSecond; }
