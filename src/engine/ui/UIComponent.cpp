#include "engine/ui/UIComponent.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/user/User.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIResource.h"
#include "engine/ui/UIScreen.h"

void UIComponent::Init() {
  Register<UIComponent>();
  const DataArray* config = FindSystemConfig("objects", StaticClassName());
  sSelectFrames = config ? std::max(config->Find<int>("select_frames"), 1) : 1;
}

Symbol UIComponent::StateToSym(State state) {
  static const Symbol kNames[kNumStates]{"normal", "focused", "disabled", "selecting", "selected"};
  return kNames[state >= 0 && state < kNumStates ? state : kNormal];
}

UIComponent::UIComponent() = default;

UIComponent::~UIComponent() {
  if (mUsesResource) mResource->Release();
}

DataNode UIComponent::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIComponent> kMessages{
      {"get_state", &UIComponent::mState},
      {"set_state", &UIComponent::SetState},
  };
  return kMessages.Dispatch<RndTransformable, RndDrawable, RndPollable, Vtn::Object>(*this, msg,
                                                                                     warn);
}

bool UIComponent::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<UIComponent> kProperties{
      {"nav_right", &UIComponent::mNavRight},
      {"nav_down", &UIComponent::mNavDown},
  };
  return kProperties.Sync<RndDrawable, RndTransformable>(*this, value, path, index, op);
}

void UIComponent::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const UIComponent*>(from)) CopyMembers(source, type);
}

void UIComponent::CopyMembers(const UIComponent* from, CopyType type) {
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  mNavRight = from->mNavRight;
  mNavDown = from->mNavDown;
}

void UIComponent::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void UIComponent::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  {
    const ScopedValue loading(mLoading, true);
    Vtn::Object::Load(in);
  }
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  if (rev >= 1) in >> mNavRight >> mNavDown;
}

void UIComponent::PostLoad(BinStream&) { FinishResource(); }

// A class that has "init" in its configuration is never without a type.
void UIComponent::SetTypeDef(DataArray* def) {
  if (!def && FindSystemConfig("objects", ClassName(), "init")) {
    if (DataArray* fallback = DefaultType()) SetTypeDef(fallback);
    return;
  }
  Vtn::Object::SetTypeDef(def);
  UpdateResource();
}

DataArray* UIComponent::DefaultType() const {
  return FindSystemConfig("objects", ClassName(), "types", "default");
}

RndDir* UIComponent::ResourceDir() const { return mUsesResource ? mResource->Dir() : nullptr; }

// The old resource goes last, so that a scene which both share is not loaded again.
void UIComponent::UpdateResource() {
  const std::shared_ptr<UIResource> old = std::exchange(mResource, TheUI->Resource(this));
  const bool usedOld = std::exchange(mUsesResource, false);
  if (mResource) mResource->Load();
  if (!mLoading) FinishResource();
  if (usedOld) old->Release();
  if (!mLoading && !mFallingBack) Update();
}

void UIComponent::FinishResource() {
  if (mResource && !mUsesResource) mUsesResource = mResource->PostLoad();
}

void UIComponent::ResourceCopy(const UIComponent* other) {
  Vtn::Object::SetTypeDef(other->TypeDef());
  CopyMembers(other, kCopyShallow);
  if (std::exchange(mUsesResource, false)) mResource->Release();
  mResource = other->mResource;
  FinishResource();
  Update();
}

void UIComponent::Update() {
  if (!mResource || !mResource->Failed() || !TypeDef()) return;
  DataArray* fallback = DefaultType();
  if (!fallback || fallback == TypeDef()) return;
  const ScopedValue fallingBack(mFallingBack, true);
  SetTypeDef(fallback);
  Update();
}

void UIComponent::Enter() {
  RndPollable::Enter();
  mSelectFrames = 0;
  mMockSelect = false;
  if (mState == kSelecting) mState = kFocused;
}

void UIComponent::Poll() {
  if (mSelectFrames > 0 && --mSelectFrames == 0) FinishSelecting();
}

void UIComponent::SendSelect(User* user) {
  if (mState != kFocused) return;
  mState = kSelecting;
  const ObjPtr<UIComponent> alive(nullptr, this);
  TheUI->Handle(UIComponentSelectMsg(this, user), false);
  if (!alive) return;
  if (mState != kSelecting) {
    mSelectScreen = nullptr;
    return;
  }
  mSelectScreen = TheUI->CurrentScreen();
  mSelectUser = user;
  mSelectFrames = sSelectFrames;
}

void UIComponent::MockSelect() {
  mSelectFrames = sSelectFrames;
  SetState(kSelecting);
  mMockSelect = true;
}

void UIComponent::FinishSelecting() {
  if (mState == kSelecting) SetState(kFocused);
  if (std::exchange(mMockSelect, false) || TheUI->CurrentScreen() != mSelectScreen) return;
  TheUI->Handle(UIComponentSelectDoneMsg(this, mSelectUser), false);
}
