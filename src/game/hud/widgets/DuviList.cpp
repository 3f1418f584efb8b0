#include "game/hud/widgets/DuviList.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/ui/UIManager.h"

namespace {

constexpr char kEnterAnim[] = "enter_anim";
constexpr char kExitAnim[] = "exit_anim";
constexpr char kElementAnim[] = "element_anim";

/// The start of an animation that is over, whatever the clock says.
constexpr float kLongAgo = -std::numeric_limits<float>::infinity();

}  // namespace

void DuviList::Init() {
  TheUI->InitResources(StaticClassName());
  Register<DuviList>();
}

DataNode DuviList::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviList> kMessages{
      {"animate_elements", &DuviList::AnimateElements},
  };
  return kMessages.Dispatch<UIList>(*this, msg, warn);
}

void DuviList::SetTypeDef(DataArray* def) {
  UIList::SetTypeDef(def);
  if (TypeDef()) TypeDef()->FindData("anim_delay_frac", mDelayFraction, false);
}

// The animations are looked up for every row of every frame, so a missing one is reported here.
void DuviList::Update() {
  UIList::Update();
  if (!TypeDef() || !ResourceDir()) return;
  for (const Symbol name : {kEnterAnim, kExitAnim, kElementAnim}) {
    const DataArray* entry = TypeDef()->FindArray(name, false);
    if (entry) ResourceDir()->Find<RndTransAnim>(entry->Str(1));
  }
}

void DuviList::Enter() {
  UIList::Enter();
  if (!FindAnim(kEnterAnim)) return;
  mEnterStart = TheTaskMgr->UISeconds();
  mExitStart.reset();
}

void DuviList::Exit() {
  UIList::Exit();
  if (!FindAnim(kExitAnim)) return;
  mEnterStart.reset();
  mExitStart = TheTaskMgr->UISeconds();
}

bool DuviList::Exiting() { return UIList::Exiting() || IsPlaying(kExitAnim, mExitStart); }

void DuviList::AnimateElements(bool skipActive) {
  mElementStart = TheTaskMgr->UISeconds();
  mAnimatedSlots.clear();
  const ListState& state = GetListState();
  for (int slot = 0; slot < NumDisplay(); ++slot) {
    if (!skipActive || !state.IsActive(state.Display2Data(slot))) mAnimatedSlots.push_back(slot);
  }
}

void DuviList::SkipAnimateElements() { mElementStart = kLongAgo; }

bool DuviList::IsAnimatingElements() const { return IsPlaying(kElementAnim, mElementStart); }

bool DuviList::IsPlaying(Symbol name, std::optional<float> start) const {
  return start && TheTaskMgr->UISeconds() < *start + ElementAnimDuration(name);
}

RndTransAnim* DuviList::FindAnim(Symbol name) const {
  const DataArray* entry = TypeDef() && ResourceDir() ? TypeDef()->FindArray(name, false) : nullptr;
  return entry ? ResourceDir()->Find<RndTransAnim>(entry->Str(1), false) : nullptr;
}

float DuviList::AnimFps() const { return TypeDef()->FindOr("anim_fps", 0.0f); }

float DuviList::AnimDuration(Symbol name) const {
  RndTransAnim* anim = FindAnim(name);
  if (!anim || AnimFps() == 0) return 0;
  return std::max((anim->EndFrame() - anim->StartFrame()) / AnimFps(), 0.0f);
}

float DuviList::ElementAnimDuration(Symbol name) const {
  const float duration = AnimDuration(name);
  if (duration == 0) return 0;
  return duration + TypeDef()->FindOr("anim_delay_frac", 0.0f) * duration * (NumDisplay() - 1);
}

void DuviList::AdjustTrans(RndTransformable* trans, int slot) {
  if (mExitStart) {
    AdjustElement(trans, kExitAnim, slot, *mExitStart);
  } else {
    AdjustElement(trans, kEnterAnim, slot, mEnterStart.value_or(kLongAgo));
  }
  if (std::ranges::count(mAnimatedSlots, slot) > 0) {
    AdjustElement(trans, kElementAnim, slot, *mElementStart);
  }
}

void DuviList::AdjustElement(RndTransformable* trans, Symbol name, int slot, float start) const {
  RndTransAnim* anim = FindAnim(name);
  if (!anim) return;
  const float duration = AnimDuration(name);
  const float elapsed = TheTaskMgr->UISeconds() - (start + mDelayFraction * slot * duration);
  const bool ended = duration == 0 || elapsed >= duration;
  const float progress = ended ? 1 : std::max(elapsed / duration, 0.0f);

  Transform pose;
  anim->MakeTransform(std::lerp(anim->StartFrame(), anim->EndFrame(), progress), pose, true, 1);
  Transform& local = trans->DirtyLocalXfm();
  local.m = pose.m;
  if (!ended) local.v += pose.v;
}
