#include "engine/ui/PanelDir.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/system/ScopedValue.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UITrigger.h"

bool gSendFocusMsg = true;

namespace {

/// The number after the component in {scene enable component [number]}, or 0. Nothing when the
/// message does not have that form.
std::optional<int> ComponentOption(const DataArray* msg) {
  const int numArgs = msg->Size() - Message::kFirstArg;
  if (numArgs != 1 && numArgs != 2) return std::nullopt;
  return numArgs == 2 ? msg->Int(Message::kFirstArg + 1) : 0;
}

}  // namespace

PanelDir::PanelDir() = default;

PanelDir::~PanelDir() = default;

DataNode PanelDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PanelDir> kMessages{
      {"enable", &PanelDir::OnEnable},
      {"disable", &PanelDir::OnDisable},
      {"set_focus", &PanelDir::SetFocusComponent},
      {"focus_name",
       [](PanelDir& self) {
         return self.mFocusComponent ? self.mFocusComponent->Name() : String();
       }},
  };
  DataNode result = kMessages.Dispatch<RndDir>(*this, msg, false);
  if (!result.IsUnhandled()) return result;
  if (msg->Sym(Message::kNameIndex) == ButtonDownMsg::kType) {
    result = OnMsg(ButtonDownMsg(msg));
  } else if (mFocusComponent) {
    result = mFocusComponent->Handle(msg, false);
  }
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

DataNode PanelDir::OnMsg(const ButtonDownMsg& msg) {
  if (mFocusComponent) {
    const DataNode result = mFocusComponent->Handle(msg, false);
    if (!result.IsUnhandled()) return result;
  }
  const bool moved = PanelNav(msg.Action(), msg.Button(), JoypadControllerType(msg.UserNum()));
  return moved ? 0 : DataNode::Unhandled();
}

void PanelDir::OnEnable(DataArray* msg) {
  if (const std::optional<int> request = ComponentOption(msg)) {
    EnableComponent(msg->Obj<UIComponent>(Message::kFirstArg), RequestFocus{*request});
  }
}

void PanelDir::OnDisable(DataArray* msg) {
  if (const std::optional<int> action = ComponentOption(msg)) {
    DisableComponent(msg->Obj<UIComponent>(Message::kFirstArg), JoypadAction{*action});
  }
}

bool PanelDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<PanelDir> kProperties{
      {"cam", &PanelDir::mCam},
      {"can_end_world", &PanelDir::mCanEndWorld},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void PanelDir::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* source = dynamic_cast<const PanelDir*>(from);
  if (!source) return;
  mCam = source->mCam;
  mCanEndWorld = source->mCanEndWorld;
  mBackFiles = source->mBackFiles;
  mFrontFiles = source->mFrontFiles;
  mEditing = source->mEditing;
}

void PanelDir::PreLoad(BinStream& in) {
  in >> mLoadRev;
  RndDir::PreLoad(in);
}

void PanelDir::PostLoad(BinStream& in) {
  const int rev = mLoadRev;
  RndDir::PostLoad(in);
  if (!IsProxy()) {
    if (rev >= 1) in >> mCam;
    if (rev == 2) in.Get<Symbol>();
  }
  if (rev < 7 && !mCam) SetCurViewport(kCustomViewport, TheUI->Cam());
  if (rev >= 4) in >> mCanEndWorld;
  if (rev >= 5) in >> mBackFiles >> mFrontFiles;
  if (rev >= 6) in >> mEditing;
}

void PanelDir::SyncObjects() {
  RndDir::SyncObjects();
  mComponents.clear();
  for (UIComponent* component : ObjDirItr<UIComponent>(this, true)) {
    mComponents.push_back(component);
  }
  mTriggers.clear();
  for (UITrigger* trigger : ObjDirItr<UITrigger>(this, true)) {
    mTriggers.push_back(trigger);
    trigger->CheckAnims();
  }
  if (!mFocusComponent && !mComponents.empty()) {
    const ScopedValue quietly(gSendFocusMsg, false);
    SetFocusComponent(mComponents.front());
  }
}

void PanelDir::RemovingObject(Vtn::Object* object) {
  mComponents.remove(object);
  mTriggers.remove(object);
  if (mFocusComponent.Is(object)) {
    mFocusComponent = nullptr;
    if (!mComponents.empty()) SetFocusComponent(mComponents.front());
  }
  RndDir::RemovingObject(object);
}

void PanelDir::DrawShowing() {
  if (mCanEndWorld) TheRnd->EndWorld();
  if (RndCam* cam = CamOverride(); cam && cam != RndCam::Current()) cam->Select();
  if (!Env() && RndEnviron::sCurrent != TheUI->Env()) TheUI->Env()->Select(nullptr);
  RndDir::DrawShowing();
}

RndCam* PanelDir::CamOverride() { return mCam ? mCam.Get() : TheUI->Cam(); }

void PanelDir::SetCam(RndCam* cam) { mCam = cam; }

void PanelDir::Enter() {
  RndDir::Enter();
  for (UITrigger* trigger : mTriggers) trigger->Enter();
  SendTransition("ui_enter", "ui_enter_forward", "ui_enter_back");
}

void PanelDir::Exit() {
  RndDir::Exit();
  SendTransition("ui_exit", "ui_exit_forward", "ui_exit_back");
}

void PanelDir::SendTransition(Symbol always, Symbol forward, Symbol back) {
  RndDir::Handle(Message(always), false);
  RndDir::Handle(Message(TheUI->WentBack() ? back : forward), false);
}

bool PanelDir::Entering() {
  return std::ranges::any_of(mComponents, &UIComponent::Entering) || TriggersBlock();
}

bool PanelDir::Exiting() {
  return std::ranges::any_of(mComponents, &UIComponent::Exiting) || TriggersBlock();
}

bool PanelDir::TriggersBlock() const {
  return std::ranges::any_of(mTriggers, &UITrigger::IsBlocking);
}

UIComponent* PanelDir::FindComponent(std::string_view name) {
  return Find<UIComponent>(name, false);
}

void PanelDir::SetFocusComponent(UIComponent* component) {
  if (component == mFocusComponent) return;
  if (gSendFocusMsg) {
    TheUI->Handle(UIComponentFocusChangeMsg(component, mFocusComponent, this), false);
  }
  if (mFocusComponent && mFocusComponent->GetState() != UIComponent::kDisabled) {
    mFocusComponent->SetState(UIComponent::kNormal);
  }
  mFocusComponent = component;
  if (component) component->SetState(UIComponent::kFocused);
}

void PanelDir::EnableComponent(UIComponent* component, RequestFocus request) {
  if (!component) return;
  if (component->GetState() == UIComponent::kDisabled) component->SetState(UIComponent::kNormal);
  if (request == kAlwaysFocus || (request == kFocusIfNone && !mFocusComponent)) {
    SetFocusComponent(component);
  }
}

void PanelDir::DisableComponent(UIComponent* component, JoypadAction action) {
  if (!component) return;
  if (component == mFocusComponent) {
    const auto move = [this](JoypadAction way) { return PanelNav(way, kPadNoButton, "none"); };
    if (action != kActionNone) {
      move(action);
    } else if (!move(kActionDown)) {
      move(kActionUp);
    }
  }
  if (component == mFocusComponent) mFocusComponent = nullptr;
  component->SetState(UIComponent::kDisabled);
}

bool PanelDir::PanelNav(JoypadAction action, JoypadButton button, Symbol controllerType) {
  std::vector<UIComponent*> visited;
  for (UIComponent* at = mFocusComponent; at;) {
    visited.push_back(at);
    at = ComponentNav(at, action, button, controllerType);
    if (!at || std::ranges::count(visited, at) > 0) break;
    if (at->GetState() != UIComponent::kDisabled) {
      SetFocusComponent(at);
      return true;
    }
  }
  return false;
}

UIComponent* PanelDir::ComponentNav(UIComponent* component, JoypadAction action,
                                    JoypadButton button, Symbol controllerType) const {
  const auto leadingHere = [&](auto neighbour) -> UIComponent* {
    const auto found = std::ranges::find(mComponents, component, neighbour);
    return found == mComponents.end() ? nullptr : *found;
  };
  UIComponent* next = nullptr;
  if (action == kActionDown) next = component->NavDown();
  if (action == kActionUp) next = leadingHere(&UIComponent::NavDown);
  if (next) return next;

  const bool overload = TheUI->OverloadHorizontalNav(action, button, controllerType);
  if (action == kActionRight || (overload && action == kActionDown)) return component->NavRight();
  if (action == kActionLeft || (overload && action == kActionUp)) {
    return leadingHere(&UIComponent::NavRight);
  }
  return nullptr;
}
