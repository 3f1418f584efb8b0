#include "game/hud/widgets/DuviHighlight.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIResource.h"
#include "game/hud/widgets/DuviLabel.h"

namespace {

float TextWidth(const UILabel& label) {
  return label.TextObj()->GetStringWidth(label.TextObj()->Text());
}

}  // namespace

void DuviHighlight::Init() {
  TheUI->InitResources(StaticClassName());
  Register<DuviHighlight>();
}

DataNode DuviHighlight::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviHighlight> kMessages{
      {UIComponentFocusChangeMsg::kType, &DuviHighlight::OnMsg},
      {"register_focus", &DuviHighlight::OnRegisterFocus},
      {"unregister_focus", &DuviHighlight::OnUnregisterFocus},
  };
  return kMessages.Dispatch<UIComponent>(*this, msg, warn);
}

void DuviHighlight::PreLoad(BinStream& in) {
  in.SkipRevision();
  UIComponent::PreLoad(in);
}

void DuviHighlight::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  Update();
}

void DuviHighlight::Update() {
  UIComponent::Update();
  RndDir* scene = ResourceDir();
  mHelpText = scene ? scene->Find<DuviLabel>("helptext.lbl") : nullptr;
  mTextEdge = nullptr;
  mMirrorMats.clear();
  if (!TypeDef()) return;
  TypeDef()->FindData("anim_duration", mMoveSeconds, false);
  if (!scene) return;

  if (const DataArray* edge = TypeDef()->FindArray("text_edge", false)) {
    mTextEdge = scene->Find<RndTransformable>(edge->Str(1));
    if (mTextEdge) mEdgeMove = {mTextEdge->LocalXfm().v, mTextEdge->LocalXfm().v};
  }
  if (const DataArray* mats = TypeDef()->FindArray("mirror_mats", false)) {
    for (int i = 1; i < mats->Size(); ++i) mMirrorMats.push_back(scene->Find<RndMat>(mats->Str(i)));
  }
}

void DuviHighlight::Enter() {
  OnRegisterFocus();
  UIComponent::Enter();
}

void DuviHighlight::Exit() {
  OnUnregisterFocus();
  UIComponent::Exit();
}

void DuviHighlight::OnRegisterFocus() {
  if (mFocusRegistrations++ > 0) return;
  auto* scene = dynamic_cast<PanelDir*>(Dir());
  if (scene) scene->AddSink(this, UIComponentFocusChangeMsg::kType);
  SetTarget(scene ? scene->FocusComponent() : nullptr, true);
}

void DuviHighlight::OnUnregisterFocus() {
  if (mFocusRegistrations == 0 || --mFocusRegistrations > 0) return;
  if (auto* scene = dynamic_cast<PanelDir*>(Dir())) scene->RemoveSink(this);
}

DataNode DuviHighlight::OnMsg(const UIComponentFocusChangeMsg& msg) {
  // A page that is still being set up comes in with the mark on its row.
  SetTarget(msg.NewFocus(), TheUI->InTransition());
  return DataNode::Unhandled();
}

void DuviHighlight::SetTarget(UIComponent* target, bool immediate) {
  if (target == this) target = nullptr;
  SetTransParent(target, true);
  mMoveStartSeconds = TheTaskMgr->UISeconds();
  mMove.to = target ? Vector3() : LocalXfm().v;
  if (immediate) SetLocalPos(mMove.to);
  mMove.from = LocalXfm().v;
  UpdateTargetEdge(target);
}

void DuviHighlight::UpdateTargetEdge(RndTransformable* target) {
  const auto* label = dynamic_cast<UILabel*>(target);
  if (!mTextEdge || !label) return;
  mEdgeMove.from = mEdgeMove.to = mTextEdge->LocalXfm().v;
  mEdgeMove.to.x = TextWidth(*label);
}

bool DuviHighlight::IsInFocusPanel() const {
  UIPanel* panel = TheUI->FocusPanel();
  return panel && panel->DataDir() == Dir();
}

float DuviHighlight::GlideProgress() const {
  if (mMoveSeconds == 0) return 1;
  return std::clamp((TheTaskMgr->UISeconds() - mMoveStartSeconds) / mMoveSeconds, 0.0f, 1.0f);
}

void DuviHighlight::Poll() {
  UIComponent::Poll();
  SetState(IsInFocusPanel() ? kNormal : kDisabled);
  const float along = GlideProgress();
  SetLocalPos(Interp(mMove.from, mMove.to, along));

  if (auto* label = dynamic_cast<UILabel*>(TransParent())) {
    for (RndMat* mat : mMirrorMats) label->UpdateMat(mat);
  }
  if (!mTextEdge) return;
  // A label has no width until its text has been built, and its text may change.
  if (const auto* label = dynamic_cast<UILabel*>(TransParent())) mEdgeMove.to.x = TextWidth(*label);
  if (mEdgeMove.to.x != 0) mTextEdge->SetLocalPos(Interp(mEdgeMove.from, mEdgeMove.to, along));
}

void DuviHighlight::SyncDir() { ResourceDir()->SetWorldXfm(WorldXfm()); }

void DuviHighlight::DrawShowing() {
  if (!ResourceDir()) return;
  SyncDir();
  if (mHelpText) mHelpText->SetShowing(GetState() != kDisabled);
  Resource()->UpdateMeshes(StateSym());
  ResourceDir()->DrawShowing();
}

RndDrawable* DuviHighlight::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  if (!ResourceDir()) return nullptr;
  SyncDir();
  return ResourceDir()->CollideShowing(segment, distance, plane) ? this : nullptr;
}

int DuviHighlight::CollidePlane(const Plane& plane) {
  if (!ResourceDir()) return kBehindPlane;
  SyncDir();
  return ResourceDir()->CollidePlane(plane);
}
