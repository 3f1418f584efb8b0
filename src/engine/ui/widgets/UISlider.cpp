#include "engine/ui/widgets/UISlider.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/ui/Navigation.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIResource.h"

void UISlider::Init() {
  Register<UISlider>();
  TheUI->InitResources(StaticClassName());
}

DataNode UISlider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UISlider> kMessages{
      {ButtonDownMsg::kType, &UISlider::OnMsg},  {"current", &UISlider::mCurrent},
      {"num_steps", &UISlider::mNumSteps},       {"frame", &UISlider::Frame},
      {"set_num_steps", &UISlider::SetNumSteps}, {"set_current", &UISlider::SetCurrent},
      {"set_frame", &UISlider::SetFrame},
  };
  return kMessages.Dispatch<ScrollSelect, UIComponent>(*this, msg, warn);
}

DataNode UISlider::OnMsg(const ButtonDownMsg& msg) {
  const bool taken = (CanScroll() && TakeScrollPress(msg)) ||
                     (msg.Action() == kActionConfirm && SelectScrollSelect(this, msg.GetUser())) ||
                     (msg.Action() == kActionCancel && RevertScrollSelect(this, msg.GetUser()));
  return taken ? 1 : DataNode::Unhandled();
}

bool UISlider::TakeScrollPress(const ButtonDownMsg& msg) {
  const int direction = ScrollDirection(msg, JoypadControllerType(msg.UserNum()), mVertical);
  if (direction == 0) return CatchNavAction(msg.Action());
  // Up is back in a list, and more on a slider.
  const int step = mCurrent + (mVertical ? -direction : direction);
  if (step >= 0 && step < mNumSteps) {
    SetCurrent(step);
    TheUI->Handle(UIComponentScrollMsg(this, msg.GetUser()), false);
  }
  return true;
}

bool UISlider::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  return ScrollSelect::SyncProperty(value, path, index, op) ||
         UIComponent::SyncProperty(value, path, index, op);
}

void UISlider::Copy(const Vtn::Object* from, CopyType type) {
  UIComponent::Copy(from, type);
  if (const auto* source = dynamic_cast<const UISlider*>(from)) {
    SetSelectToScroll(source->SelectToScroll());
  }
}

void UISlider::PreLoad(BinStream& in) {
  in >> mLoadRev;
  UIComponent::PreLoad(in);
}

void UISlider::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  if (mLoadRev >= 1) SetSelectToScroll(in.Get<bool>());
  Update();
}

void UISlider::Enter() {
  UIComponent::Enter();
  Reset();
}

void UISlider::Update() {
  UIComponent::Update();
  if (TypeDef()) TypeDef()->FindData("vertical", mVertical, false);
}

void UISlider::SetCurrent(int step) {
  if (step >= 0 && step < mNumSteps) mCurrent = step;
}

void UISlider::SetNumSteps(int count) {
  if (count > 0) mNumSteps = count;
}

float UISlider::Frame() const {
  return mNumSteps == 1 ? 0 : static_cast<float>(mCurrent) / (mNumSteps - 1);
}

void UISlider::SetFrame(float frame) {
  mCurrent = static_cast<int>(frame * (mNumSteps - 1) + 0.5f);
}

RndDir* UISlider::SyncSlider() {
  RndDir* scene = ResourceDir();
  if (!scene) return nullptr;
  scene->SetFrame(Frame(), 1);
  scene->SetWorldXfm(WorldXfm());
  return scene;
}

void UISlider::DrawShowing() {
  RndDir* scene = SyncSlider();
  if (!scene) return;
  Resource()->UpdateMeshes(DrawState(this));
  scene->DrawShowing();
}

RndDrawable* UISlider::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  RndDir* scene = SyncSlider();
  return scene && scene->CollideShowing(segment, distance, plane) ? this : nullptr;
}

int UISlider::CollidePlane(const Plane& plane) {
  RndDir* scene = SyncSlider();
  return scene ? scene->CollidePlane(plane) : kBehindPlane;
}
