#include "game/menus/overlays/HelpBarPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/session/SessionMgr.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"

namespace {

constexpr std::array<std::string_view, HelpBarPanel::kNumWidgets> kWidgetNames{
    "cancel",  "state_confirm", "confirm", "view_modify", "option",
    "option1", "option2",       "waiting", "start"};

enum Instrument : int { kGuitar, kDrum, kVocal };
constexpr std::array kControllers{kControllerGuitar, kControllerDrum, kControllerVocals};

constexpr HelpBarWidget::Timing kDefaultTiming{.animSpeed = 5, .switchFrames = 100};
constexpr int kRowFrames = 100;
constexpr int kHeightStep = 10;
constexpr float kFadeStep = 0.1f;
/// Beyond the animation's end, so that a brief fade out does not show.
constexpr float kFadedIn = 1.1f;

std::optional<HelpBarPanel::WidgetId> FindWidget(Symbol name) {
  const auto found = std::ranges::find(kWidgetNames, name.View());
  if (found == kWidgetNames.end()) return std::nullopt;
  return static_cast<HelpBarPanel::WidgetId>(found - kWidgetNames.begin());
}

void SetX(UILabel* label, float x) {
  if (label) label->DirtyLocalXfm().v.x = x;
}

void SetEntry(DataArray& config, Symbol name, Symbol token) {
  DataArray* entry = config.FindArray(name, false);
  if (!entry) return config.Append(DataArray::Of({name, token}));
  entry->Resize(std::max(entry->Size(), 2));
  entry->Node(1) = token;
}

/// A machine that only follows another says whom it waits for, and that going back leaves.
DataArrayPtr FollowerConfig(const DataArray* config) {
  const DataArrayPtr copy = config ? config->Clone() : DataArray::New();
  const DuviUser* driver = TheInputMgr->GetUser();
  if (!driver) driver = TheSessionMgr->GetLeaderUser();
  SetEntry(*copy, "cancel", "endgame_hb_leave_session");
  SetEntry(*copy, "waiting",
           MakeString(Localize("helpbar_waiting_for"), driver ? driver->UserName() : String()));
  return copy;
}

}  // namespace

DataArrayPtr HelpBarPanel::ConfigOf(Vtn::Object* object) {
  if (!object || !object->TypeDef()) return nullptr;
  const DataThisScope self(object);
  return object->TypeDef()->FindOr("helpbar", DataArrayPtr());
}

HelpBarPanel::HelpBarPanel() {
  sInstance = this;
  const DataArray* config = FindSystemConfig("helpbar");
  if (!config) return;
  config->FindData("guitar_icon_width", mIconWidths[kGuitar], false);
  config->FindData("drum_icon_width", mIconWidths[kDrum], false);
  config->FindData("vocal_icon_width", mIconWidths[kVocal], false);
  config->FindData("start_icon_width", mStartIconWidth, false);
  config->FindData("option_icon_width", mOptionIconWidth, false);
  config->FindData("label_space", mLabelSpace, false);
  mTiming = kDefaultTiming;
  TheDuviUI->AddSink(this, DuviEventStartMsg::kType);
  TheDuviUI->AddSink(this, DuviEventDismissMsg::kType);
  TheDuviUI->AddSink(this, UITransitionCompleteMsg::kType);
}

DataNode HelpBarPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<HelpBarPanel> kMessages{
      {"set_config",
       [](HelpBarPanel& self, std::optional<DataArrayPtr> list) {
         self.SetConfig(list.value_or(nullptr));
       }},
      {"refresh", &HelpBarPanel::Refresh},
      {"update_icons", &HelpBarPanel::UpdateIcons},
      {"min_height", &HelpBarPanel::OnMinHeight},
      {"no_guitar_icon", [](HelpBarPanel& self) { self.HideIcons(kGuitar); }},
      {"no_drum_icon", [](HelpBarPanel& self) { self.HideIcons(kDrum); }},
      {"no_vocal_icon", [](HelpBarPanel& self) { self.HideIcons(kVocal); }},
      {"fade_out", &HelpBarPanel::FadeOut},
      {"fade_in", &HelpBarPanel::FadeIn},
      {"input_status_changed", &HelpBarPanel::OnInputStatusChanged},
      {UITransitionCompleteMsg::kType, &HelpBarPanel::OnTransitionComplete},
      {DuviEventDismissMsg::kType, &HelpBarPanel::OnEventDismiss},
  };
  if (const std::optional<WidgetId> id = FindWidget(Message(msg).Type())) {
    OnUpdateWidget(*id, msg);
    return 0;
  }
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void HelpBarPanel::SetTypeDef(DataArray* def) {
  UIPanel::SetTypeDef(def);
  if (!def) return;
  def->FindData("fade_anim_speed", mTiming.animSpeed, false);
  def->FindData("switch_frames", mTiming.switchFrames, false);
  mTiming.animSpeed = std::max(mTiming.animSpeed, 0);
}

void HelpBarPanel::Enter() {
  UIPanel::Enter();
  if (auto* aspect = FindInScene<RndGroup>("aspect_ratio.grp", false)) {
    aspect->SetFrame(TheRnd->GetAspect() == Rnd::kWidescreen ? 1 : 0, 1);
  }
  for (int id = 0; id < kNumWidgets; ++id) mWidgets[id].Bind(*this, kWidgetNames[id], mTiming);
  mHeightGroup = FindInScene<RndGroup>("height.grp", false);
  mFadeAnim = FindInScene<RndAnimatable>("bar_fade.grp", false);
  TheInputMgr->AddSink(this, "input_status_changed");
  SetConfig(nullptr);
  mMinRows = 0;
  mKeepHeight = false;
}

void HelpBarPanel::Exit() {
  TheInputMgr->RemoveSink(this);
  UIPanel::Exit();
}

void HelpBarPanel::SetConfig(DataArray* config) {
  mConfigured = true;
  UpdateConfig(config, true);
}

void HelpBarPanel::Refresh() {
  UIScreen* screen = TheUI->CurrentScreen();
  mConfigured = false;
  if (screen) screen->HandleType(Message("show_help"));
  if (!mConfigured) SetConfig(ConfigOf(screen));
}

void HelpBarPanel::UpdateConfig(DataArray* config, bool store) {
  if (store) mSetDuringEvent = TheDuviUI->HasEvent() ? DataArrayPtr(config) : nullptr;
  const bool following = store && TheInputMgr->AllowRemoteExit();
  DoUpdateConfig(following ? FollowerConfig(config) : DataArrayPtr(config), store);
}

void HelpBarPanel::DoUpdateConfig(const DataArray* config, bool store) {
  mMinRows = 1;
  mIconsWanted.fill(true);
  std::array<bool, kNumWidgets> named{};
  for (int i = 0; config && i < config->Size(); ++i) {
    const DataArrayPtr entry = config->Array(i);
    const auto argument = [&](int n) { return n < entry->Size() ? entry->Evaluate(n) : Symbol(); };
    Handle(Message(entry->Sym(0), argument(1), argument(2), store), true);
    if (const std::optional<WidgetId> id = FindWidget(entry->Sym(0))) named[*id] = true;
  }
  for (int id = 0; id < kNumWidgets; ++id) {
    if (!named[id]) mWidgets[id].Update({}, store, {});
  }
  mHeightDirty = mIconsDirty = true;
}

/// {helpbar widget token [next_token] [store]}
void HelpBarPanel::OnUpdateWidget(WidgetId id, DataArray* msg) {
  const Symbol token =
      msg->Size() > Message::kFirstArg ? msg->ForceSym(Message::kFirstArg) : Symbol();
  Symbol next;
  bool store = true;
  for (const DataNode& node : msg->Nodes(Message::kFirstArg + 1)) {
    const DataNode value = node.Evaluate();
    if (value.Type() == kDataInt) {
      store = value.Bool();
    } else {
      next = value.ForceSym(msg);
    }
  }
  mKeepHeight |= mWidgets[id].IsEnabled() && !token.Null();
  mWidgets[id].Update(token, store, next);
  MarkChanged();
}

void HelpBarPanel::OnMinHeight(DataArray* msg) {
  const DataNode rows =
      msg->Size() > Message::kFirstArg ? msg->Evaluate(Message::kFirstArg) : Symbol();
  if (rows.Type() == kDataInt) mMinRows = rows.Int();
  MarkChanged();
}

void HelpBarPanel::HideIcons(int instrument) {
  mIconsWanted[instrument] = false;
  MarkChanged();
}

void HelpBarPanel::OnInputStatusChanged() {
  if (!TheUI->InTransition()) UpdateIcons();
}

void HelpBarPanel::OnTransitionComplete() {
  if (!mConfigured) SetConfig(ConfigOf(TheUI->CurrentScreen()));
}

void HelpBarPanel::OnEventDismiss() {
  for (HelpBarWidget& widget : mWidgets) widget.Restore();
  // Under the dialog, a follower's help was taken for a leader's.
  if (mSetDuringEvent) UpdateConfig(DataArrayPtr(mSetDuringEvent), true);
  mHeightDirty = true;
  UpdateIcons();
}

void HelpBarPanel::FadeIn() { mFadeTarget = kFadedIn; }

void HelpBarPanel::FadeOut() {
  for (HelpBarWidget& widget : mWidgets) widget.Update({}, true, {});
  mFadeTarget = 0;
}

void HelpBarPanel::UpdateIcons() {
  PerInstrument<bool> shown{};
  for (int i : {kGuitar, kDrum, kVocal}) {
    shown[i] = mIconsWanted[i] && TheInputMgr->IsActiveAndConnected(kControllers[i]);
  }
  const PerInstrument<int> optionWidths{mOptionIconWidth, mOptionIconWidth, mOptionIconWidth};
  LayOutRow(kCancel, 1, mIconWidths, shown);
  LayOutRow(kConfirm, -1, mIconWidths, shown);
  LayOutRow(kOption, -1, optionWidths, shown);
  LayOutRow(kOption1, -1, optionWidths, shown);
  LayOutRow(kOption2, 1, optionWidths, shown);
  LayOutStart();
  // The keyboard can always answer a dialog, also one that asks for the only controller.
  const bool anyShown = std::ranges::count(shown, true) > 0 || TheDuviUI->HasEvent();
  for (int id = 0; id < kNumWidgets; ++id) mWidgets[id].SetEnabled(anyShown || id == kWaiting);
}

void HelpBarPanel::LayOutRow(WidgetId id, int direction, const PerInstrument<int>& widths,
                             const PerInstrument<bool>& shown) {
  const HelpBarWidget& widget = mWidgets[id];
  float x = widget.IconBaseX();
  for (int i : {kGuitar, kDrum, kVocal}) {
    UILabel* icon = widget.GetIcons()[i];
    if (icon) icon->SetShowing(shown[i]);
    if (!shown[i]) continue;
    SetX(icon, x);
    x += direction * widths[i];
  }
  SetX(widget.Label(), x + direction * mLabelSpace);
}

void HelpBarPanel::LayOutStart() {
  const UILabel* text = mWidgets[kStart].Label();
  auto* icon = FindInScene<UILabel>("start_icon.lbl", false);
  if (!text || !icon) return;
  const int halfIcon = mStartIconWidth / 2;
  icon->SetShowing(true);
  SetX(icon, -(text->TextObj()->MaxLineWidth() / 2 + halfIcon));
}

int HelpBarPanel::RowsNeeded() const {
  const auto anyShown = [&](WidgetId first, WidgetId last) {
    return std::any_of(&mWidgets[first], &mWidgets[last] + 1, std::mem_fn(&HelpBarWidget::IsShown));
  };
  const int rows = anyShown(kViewModify, kOption2) ? 2 : anyShown(kCancel, kConfirm) ? 1 : 0;
  return mKeepHeight && mMinRows <= 2 ? std::max(rows, mMinRows) : rows;
}

void HelpBarPanel::Poll() {
  PollFade();
  if (std::exchange(mIconsDirty, false)) UpdateIcons();
  PollHeight();
  for (HelpBarWidget& widget : mWidgets) widget.UpdateAnim();
  UIPanel::Poll();
}

void HelpBarPanel::PollFade() {
  mFade += std::clamp(mFadeTarget - mFade, -kFadeStep, kFadeStep);
  if (mFadeAnim) mFadeAnim->SetFrame(std::min(mFade, 1.0f), 1);
}

void HelpBarPanel::PollHeight() {
  if (std::exchange(mHeightDirty, false)) mTargetHeight = RowsNeeded() * kRowFrames;
  mHeightFrame += std::clamp(mTargetHeight - mHeightFrame, -kHeightStep, kHeightStep);
  if (!mHeightGroup) return;
  // A hidden group does not move.
  mHeightGroup->SetShowing(true);
  mHeightGroup->SetFrame(mHeightFrame, 1);
  mHeightGroup->SetShowing(mHeightFrame > 0);
}

void HelpBarPanel::Draw() {
  if (mHeightFrame > 0 || mWidgets[kWaiting].IsShown() || mWidgets[kStart].IsShown()) {
    UIPanel::Draw();
  }
}
