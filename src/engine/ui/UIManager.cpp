#include "engine/ui/UIManager.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadClient.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIResource.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/UITrigger.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UIButton.h"
#include "engine/ui/widgets/UIPicture.h"
#include "engine/ui/widgets/UIProxy.h"
#include "engine/ui/widgets/UISlider.h"

UIManager* TheUI = nullptr;

namespace {

constexpr uint32_t kDirectionButtons =
    ButtonBit(kPadUp) | ButtonBit(kPadRight) | ButtonBit(kPadDown) | ButtonBit(kPadLeft);

void RegisterClasses() {
  Vtn::Object::Register<UIScreen, UIPanel, PanelDir, UIPicture, UIProxy, UITrigger>();
  UIComponent::Init();
  UIButton::Init();
  UILabel::Init();
  UIList::Init();
  UISlider::Init();
}

JoypadAction DirectionOf(JoypadButton button) {
  switch (button) {
    case kPadUp:
      return kActionUp;
    case kPadRight:
      return kActionRight;
    case kPadDown:
      return kActionDown;
    case kPadLeft:
      return kActionLeft;
    default:
      return kActionNone;
  }
}

}  // namespace

UIManager::UIManager() = default;

UIManager::~UIManager() {
  for (const auto& resource : mResources) resource->ForceRelease();
}

void UIManager::Create() {
  TheUI = new UIManager;
  TheUI->CreateCamera(FindSystemConfig("ui", "cam"));
  TheUI->CreateEnvironment(FindSystemConfig("ui", "env"));
  RegisterClasses();
}

void UIManager::Destroy() {
  delete TheUI;
  TheUI = nullptr;
}

void UIManager::CreateCamera(const DataArray* config) {
  mCam = New<RndCam>();
  mCam->SetName("[ui.cam]", ObjectDir::sMainDir);
  if (!config) return;
  mCam->SetFrustum(config->Find<float>("near"), config->Find<float>("far"),
                   config->Find<float>("fov") * kRadiansPerDegree);
  mCam->SetLocalPos({0, config->Find<float>("y"), 0});
  const auto zRange = config->Find<Vector2>("z-range");
  mCam->SetZRange(zRange.x, zRange.y);
}

void UIManager::CreateEnvironment(const DataArray* config) {
  mEnv = New<RndEnviron>();
  if (!config) return;
  auto ambient = config->Find<Vtn::Color>("ambient");
  ambient.a = mEnv->AmbientColor().a;
  mEnv->SetAmbientColor(ambient);
}

void UIManager::Init() {
  UIManager& ui = *TheUI;
  DataArray* config = SystemConfig("ui");
  ui.SetName("ui", ObjectDir::sMainDir);
  ui.SetTypeDef(config);
  ui.UseJoypad(config->Find<bool>("use_joypad"), config->Find<bool>("enable_auto_repeat"));
  KeyboardSubscribe(&ui);
  ui.mReportCancels = config->FindOr("cancel_transition_notify", false);
  ui.mOverloadHorizontalNav = config->FindOr("overload_horizontal_nav", false);
  Locale::sVerboseNotify = config->FindOr("verbose_label_notify", false);

  ui.HandleType(Message("init"));
  ui.mClock.Restart();
  ui.Poll();
}

// The panels go now, while all that they use is still there, and not with the main directory.
void UIManager::UnloadPanels() {
  for (UIPanel* panel : ObjDirItr<UIPanel>(ObjectDir::sMainDir, false)) {
    while (panel->NumLoadHolds() > 0) panel->CheckUnload();
  }
}

void UIManager::Terminate() {
  UIManager& ui = *TheUI;
  KeyboardUnsubscribe(&ui);
  ui.UseJoypad(false, false);
  UnloadPanels();
  for (UIScreen* screen : ObjDirItr<UIScreen>(ObjectDir::sMainDir, false)) delete screen;
  for (UIPanel* panel : ObjDirItr<UIPanel>(ObjectDir::sMainDir, false)) delete panel;
  ui.mState = kIdle;
  ui.SetName({}, nullptr);
}

template <class Visit>
void UIManager::ForEachScreen(Visit visit) {
  for (UIScreen* screen : mPushedScreens) visit(*screen);
  if (mCurrentScreen) visit(*mCurrentScreen);
}

DataNode UIManager::Handle(DataArray* msg, bool warn) {
  using Flag = std::optional<bool>;
  static const MessageTable<UIManager> kMessages{
      {"use_joypad", [](UIManager& self, bool use) { self.UseJoypad(use, true); }},
      {"set_virtual_dpad",
       [](UIManager& self, bool on) {
         if (self.mJoypadClient) self.mJoypadClient->SetVirtualDpad(on);
       }},
      {"push_screen", &UIManager::PushScreen},
      {"pop_screen",
       [](UIManager& self, std::optional<UIScreen*> to) { self.PopScreen(to.value_or(nullptr)); }},
      {"goto_screen",
       [](UIManager& self, UIScreen* to, Flag force, Flag back) {
         self.GotoScreen(to, force.value_or(false), back.value_or(false));
       }},
      {"reset_screen", &UIManager::ResetScreen},
      {"focus_panel", &UIManager::FocusPanel},
      {"current_screen", &UIManager::CurrentScreen},
      {"transition_screen", &UIManager::TransitionScreen},
      {"bottom_screen", &UIManager::BottomScreen},
      {"in_transition", &UIManager::InTransition},
      {"is_resource", &UIManager::OnIsResource},
      {"foreach_screen", &UIManager::OnForEachScreen},
  };
  if (SwallowsInput(msg)) return 0;
  DataNode result = mSink ? mSink->Handle(msg, false) : DataNode::Unhandled();
  if (result.IsUnhandled()) result = kMessages.Dispatch<Vtn::Object>(*this, msg, false);
  if (result.IsUnhandled() && mCurrentScreen) result = mCurrentScreen->Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

bool UIManager::SwallowsInput(const DataArray* msg) const {
  const Symbol type = msg->Sym(Message::kNameIndex);
  const bool isInput =
      type == ButtonDownMsg::kType || type == ButtonUpMsg::kType || type == KeyboardKeyMsg::kType;
  return isInput && (InTransition() || InComponentSelect());
}

bool UIManager::OnIsResource(std::string_view file, std::optional<Symbol> className) const {
  const FilePath path(FileRoot(), file);
  return std::ranges::any_of(mResources, [&](const auto& resource) {
    return resource->File() == path && (!className || resource->ClassName() == *className);
  });
}

/// {ui foreach_screen $screen {command} ...}
void UIManager::OnForEachScreen(DataArray* msg) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope scope(variable);
  ForEachScreen([&](UIScreen& screen) {
    variable = &screen;
    for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  });
}

void UIManager::SetSink(UISink* sink) { mSink = sink; }

void UIManager::Draw() {
  ForEachScreen([](UIScreen& screen) { screen.Draw(); });
  if (mCover) mCover->Draw();
}

void UIManager::Poll() {
  TheTaskMgr->SetUISeconds(mClock.Ms() / kMsPerSecond, false);
  ForEachScreen([](UIScreen& screen) { screen.Poll(); });
  if (ThePlatformMgr->IsGuideShowing()) return;
  // A transition that has nothing to wait for goes through all its states at once.
  if (mState == kGoing) PollGoing();
  if (mState == kPopping) PollPopping();
  if (mState == kEntering) PollEntering();
}

void UIManager::PollGoing() {
  const ObjPtr<UIScreen> to = mTransitionScreen;
  if (to && !to->CheckIsLoaded()) return;
  // A panel that has just finished loading may have sent the interface elsewhere.
  if (mState != kGoing || TransitionScreen() != to.Get()) return;
  if (mCurrentScreen && mCurrentScreen->Exiting()) return;
  if (mSink && mSink->IsBlockingTransition()) return;

  Uncover();
  UIScreen* from = mCurrentScreen;
  mState = kEntering;
  mCurrentScreen = to.Get();
  mTransitionScreen = from;
  if (!to) {
    if (from) from->UnloadPanels();
    return;
  }
  // With nothing left that runs on the clock, it starts again and so stays precise.
  if (to->AllPanelsDown() && mPushedScreens.empty()) {
    mClock.Restart();
    TheTaskMgr->SetUISeconds(0, true);
  }
  to->Enter(from);
}

void UIManager::PollPopping() {
  UIScreen* from = mCurrentScreen;
  if (from && from->Exiting()) return;
  mCover = from;
  mCurrentScreen = mPushedScreens.empty() ? nullptr : mPushedScreens.back();
  if (mCurrentScreen) mPushedScreens.pop_back();
  mState = kIdle;
  if (CurrentScreen() == TransitionScreen()) {
    Uncover();
    Handle(UITransitionCompleteMsg(mCurrentScreen, from), false);
  } else {
    GotoScreen(mTransitionScreen);
  }
}

void UIManager::Uncover() {
  UIScreen* cover = mCover;
  mCover = nullptr;
  if (cover) cover->UnloadPanels();
}

void UIManager::PollEntering() {
  if (mCurrentScreen && mCurrentScreen->Entering()) return;
  UIScreen* from = mTransitionScreen;
  mState = kIdle;
  mTransitionScreen = nullptr;
  Handle(UITransitionCompleteMsg(mCurrentScreen, from), false);
}

void UIManager::GotoScreen(UIScreen* screen, bool force, bool back) {
  if (!force && mState == kIdle && screen == mCurrentScreen) return;
  if ((mState == kGoing || mState == kPopping) && screen == mTransitionScreen) return;
  CancelTransition();
  mWentBack = back;
  Handle(UIScreenChangeMsg(screen, mCurrentScreen, back), false);
  mState = kGoing;
  mTransitionScreen = screen;
  if (mCurrentScreen) {
    mCurrentScreen->Exit(screen);
  } else if (screen) {
    screen->LoadPanels();
  }
}

void UIManager::CancelTransition() {
  const TransitionState state = std::exchange(mState, kIdle);
  UIScreen* target = mTransitionScreen;
  mTransitionScreen = nullptr;
  if (state != kGoing && state != kPopping) return;
  Uncover();
  if (mReportCancels) {
    Warn("Cancelled the transition from %s to %s", PathName(CurrentScreen()), PathName(target));
  }
  // The target of a pop has taken no load holds yet.
  UIScreen* loading = state == kGoing ? target : nullptr;
  if (mCurrentScreen) {
    // Its scripts must not set out by themselves, since whoever cancels is about to.
    mState = kEntering;
    mCurrentScreen->Enter(loading);
    if (mState == kEntering) mState = kIdle;
  } else if (loading) {
    loading->UnloadPanels();
  }
}

void UIManager::PushScreen(UIScreen* screen) {
  CancelTransition();
  if (mCurrentScreen) mPushedScreens.push_back(mCurrentScreen);
  mCurrentScreen = nullptr;
  GotoScreen(screen);
}

void UIManager::PopScreen(UIScreen* screen) {
  if (mPushedScreens.empty()) return;
  UIScreen* target = screen ? screen : mPushedScreens.back();
  GotoScreen(nullptr);
  mState = kPopping;
  mTransitionScreen = target;
}

void UIManager::ResetScreen(UIScreen* screen) {
  if (mState == kGoing || mState == kPopping) {
    const ScopedValue intended(mReportCancels, false);
    CancelTransition();
  }
  if (mPushedScreens.empty()) {
    GotoScreen(screen);
  } else {
    PopScreen(screen);
  }
}

UIScreen* UIManager::BottomScreen() const {
  return mPushedScreens.empty() ? CurrentScreen() : mPushedScreens.front();
}

bool UIManager::GetHomeMenuAllowed() const {
  return mCurrentScreen && !mCurrentScreen->Panels().empty() &&
         std::ranges::all_of(mCurrentScreen->Panels(), &UIPanel::HomeMenuAllowed);
}

UIPanel* UIManager::FocusPanel() const {
  return mCurrentScreen ? mCurrentScreen->FocusPanel() : nullptr;
}

UIComponent* UIManager::FocusComponent() const {
  const UIPanel* panel = FocusPanel();
  return panel ? panel->FocusComponent() : nullptr;
}

bool UIManager::InComponentSelect() const {
  return mCurrentScreen && mCurrentScreen->InComponentSelect();
}

void UIManager::UseJoypad(bool use, bool autoRepeat) {
  if (!use) {
    mJoypadClient.reset();
  } else if (!mJoypadClient) {
    mJoypadClient = std::make_unique<JoypadClient>(this);
    mJoypadClient->SetVirtualDpad(true);
    if (autoRepeat) mJoypadClient->SetRepeatMask(kDirectionButtons);
  }
}

bool UIManager::OverloadHorizontalNav(JoypadAction action, JoypadButton button,
                                      Symbol controllerType) const {
  if (!mOverloadHorizontalNav) return false;
  return action != DirectionOf(button) ||
         (controllerType != "none" && JoypadTypeHasLeftyFlip(controllerType));
}

DataArray* UIManager::ColorPresets() const { return SystemConfig("ui", "color_presets"); }

void UIManager::InitResources(Symbol className) {
  DataArray* config = FindSystemConfig("objects", className);
  if (!config) return;
  const auto classResource = std::make_shared<UIResource>(config);
  mResources.push_back(classResource);
  if (const DataArray* types = config->FindArray("types", false)) {
    for (const DataNode& type : types->Nodes(1)) {
      mResources.push_back(std::make_shared<UIResource>(type.Array(types), classResource));
    }
  }
  std::ranges::stable_sort(
      mResources, [](const auto& a, const auto& b) { return UIResource::Compare(*a, *b); });
}

std::shared_ptr<UIResource> UIManager::Resource(const UIComponent* component) const {
  const std::shared_ptr<UIResource> ofType = FindResource(component, true);
  return ofType ? ofType : FindResource(component, false);
}

std::shared_ptr<UIResource> UIManager::FindResource(const UIComponent* component,
                                                    bool ofType) const {
  const Symbol id =
      UIResource::MakeID(component->ClassName(), ofType ? component->Type() : Symbol());
  const auto found = std::ranges::lower_bound(mResources, id, {}, &UIResource::ID);
  const bool usable = found != mResources.end() && (*found)->ID() == id && (*found)->IsValid();
  return usable ? *found : nullptr;
}
