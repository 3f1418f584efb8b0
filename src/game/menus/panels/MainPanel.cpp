#include "game/menus/panels/MainPanel.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/widgets/DuviHighlight.h"

MainPanel* TheMainPanel = nullptr;

namespace {

// In a poll.
constexpr float kAlphaRise = 0.015f;
constexpr float kAlphaFall = 0.03f;

constexpr float kCascadeDelay = 0.1f;
/// A sub-menu that is further than this from having slid in is closed without ceremony.
constexpr float kKillFrames = 9;
constexpr float kFramesWhileWaiting = 9999.9f;

enum Widget : int {
  kQuickplay,
  kTour,
  kTraining,
  kOptions,
  kCommunity,
  kStore,
  kCoop,
  kScoreDuel,
  kTugOfWar,
  kRanked,
  kTutorials,
  kLeaderboards,
};

struct WidgetObjects {
  std::string_view anim;
  std::string_view button;
  std::string_view cascade;
};

constexpr std::array<WidgetObjects, MainPanel::kNumWidgets> kWidgets{{
    {"quickplay_in.grp", "quickplay.btn", "solo.btn"},
    {"tour_in.grp", "tour.btn", "local.btn"},
    {"training_in.grp", "tutorial.btn", "tutorials.btn"},
    {"options_in.grp", "options.btn", "console.btn"},
    {"extras_in.grp", "community.btn", "leaderboards.btn"},
    {"store_in.grp", "store.btn", ""},
    {"", "duvi_coop.btn", "local_bandcoop.btn"},
    {"", "score_duel.btn", "local_multi_scoreduel.btn"},
    {"", "tug_of_war.btn", "local_multi_tow.btn"},
    {"", "ranked_match_scoreduel.btn", "easy.btn"},
    {"", "", "tutorials.btn"},
    {"", "leaderboards.btn", "lb_solo.btn"},
}};

int FindWidget(std::string_view button) {
  if (button == "ranked_match_tow.btn") return kRanked;
  return std::ranges::find(kWidgets, button, &WidgetObjects::button) - kWidgets.begin();
}

/// The buttons that lead to a screen of the menu, and the one that has the focus there.
const std::vector<Symbol>* PathTo(std::string_view screen) {
  static const std::map<std::string_view, std::vector<Symbol>> kPaths{
      {"drum_trainer_menu_screen", {"tutorial.btn", "drum_freestyle.btn"}},
      {"training_menu_screen", {"tutorial.btn", "practice.btn"}},
      {"main_quickplay_screen", {"quickplay.btn", "solo.btn"}},
      {"matchmaking_screen", {"tour.btn", "online.btn"}},
      {"main_bandcoop_screen", {"quickplay.btn", "duvi_coop.btn", "local_bandcoop.btn"}},
      {"main_h2h_score_duel_ranked_seldiff_screen",
       {"quickplay.btn", "score_duel.btn", "ranked_match_scoreduel.btn", "easy.btn"}},
      {"main_h2h_tug_of_war_ranked_seldiff_screen",
       {"quickplay.btn", "tug_of_war.btn", "ranked_match_tow.btn", "easy.btn"}},
      {"main_score_duel_screen", {"quickplay.btn", "score_duel.btn", "player_match_scoreduel.btn"}},
      {"main_tug_of_war_screen", {"quickplay.btn", "tug_of_war.btn", "player_match_tow.btn"}},
      {"main_community_screen", {"community.btn", "leaderboards.btn"}},
      {"main_community_screen_lb", {"community.btn", "leaderboards.btn"}},
      {"main_leaderboard_screen", {"community.btn", "leaderboards.btn", "lb_solo.btn"}},
      {"main_tour_screen", {"tour.btn", "local.btn"}},
  };
  const auto found = kPaths.find(screen);
  return found == kPaths.end() ? nullptr : &found->second;
}

}  // namespace

MainPanelWidget::MainPanelWidget(RndAnimatable* anim, UILabel* label, std::string_view cascade)
    : mAnim(nullptr, anim), mLabel(nullptr, label), mCascade(cascade) {
  PlayBackward();
  UpdateAnim(true);
}

void MainPanelWidget::PlayForward() {
  if (mAnim) mTargetFrame = mAnim->EndFrame();
}

void MainPanelWidget::PlayBackward() {
  if (mAnim) mTargetFrame = mAnim->StartFrame();
}

float MainPanelWidget::FramesLeft() const { return std::abs(mTargetFrame - mFrame); }

bool MainPanelWidget::UpdateAnim(bool immediate) {
  if (!mAnim) return false;
  mFrame = immediate ? mTargetFrame : std::clamp(mTargetFrame, mFrame - 1, mFrame + 1);
  mAnim->SetFrame(mFrame, 1);
  return mFrame != mTargetFrame;
}

void MainPanelWidget::UpdateAlpha(bool immediate) {
  if (!mLabel) return;
  mAlpha =
      immediate ? mTargetAlpha : std::clamp(mTargetAlpha, mAlpha - kAlphaFall, mAlpha + kAlphaRise);
  mLabel->SetAlpha(mAlpha);
}

void MainPanelWidget::CascadeDown(MainPanel& panel) {
  if (mCascade.empty() || std::exchange(mCascading, true)) return;
  panel.Handle(Message("play_cascade", mCascade, kCascadeDelay), false);
}

void MainPanelWidget::CascadeUp(MainPanel& panel) {
  const bool wasCascading = std::exchange(mCascading, false);
  if (mCascade.empty()) return;
  if (FramesLeft() > kKillFrames && panel.IsMainScreen()) {
    panel.Handle(Message("kill_cascade", mCascade), false);
  } else if (wasCascading) {
    panel.Handle(Message("play_exit", mCascade), false);
  }
}

MainPanel::MainPanel() {
  TheMainPanel = this;
  ResetStoredFocus();
}

MainPanel::~MainPanel() { TheMainPanel = nullptr; }

DataNode MainPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MainPanel> kMessages{
      {"push_focus", &MainPanel::OnPushFocus},
      {"pop_focus", &MainPanel::OnPopFocus},
      {"reset_stored_focus", &MainPanel::ResetStoredFocus},
      {"set_focus", &MainPanel::SetFocusForScreen},
      {"is_playing_anim",
       [](MainPanel& self) { return self.mCurrent && self.mCurrent->IsMoving(); }},
      {"anim_frames_left", &MainPanel::AnimFramesLeft},
      {"is_focused_component", &MainPanel::IsFocusedComponent},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void MainPanel::ResetStoredFocus() { mFocusStack = {{kWidgets[kQuickplay].button}}; }

void MainPanel::SetFocusForScreen(std::string_view screen) {
  mPendingScreen = mEntered ? screen : std::string_view();
  const std::vector<Symbol>* path = mEntered ? nullptr : PathTo(screen);
  if (!path) return;
  // A menu that is already open that far keeps the focus that it had.
  if (std::ranges::equal(path->begin(), path->end() - 1, mFocusStack.begin(), mFocusStack.end() - 1,
                         {}, {}, &FocusEntry::button)) {
    return;
  }
  mFocusStack.clear();
  for (Symbol button : *path) mFocusStack.push_back({button, FindWidget(button.View())});
  mFocusStack.back().widget = kNoWidget;
}

void MainPanel::Enter() {
  const UIScreen* screen = TheUI->CurrentScreen();
  SetFocusForScreen(std::exchange(mPendingScreen, {}));
  if (screen) SetFocusForScreen(screen->Name());
  if (screen && screen->Name() == "main_screen") mFocusStack = {{mFocusStack.front().button}};
  mEntered = true;
  BuildWidgets();
  RestoreStack();
  PollAnim(true);
  // The stack knows the focus; the panel's own memory of it would be of another level.
  ForgetFocus();
  UIPanel::Enter();
  UnlockAllWiiJoypads();
  TheRnd->RemoveAllUserNumbers();
}

void MainPanel::BuildWidgets() {
  for (int i = 0; i < kNumWidgets; ++i) {
    const WidgetObjects& names = kWidgets[i];
    const bool isMain = i < kNumMainWidgets;
    mWidgets[i] = {isMain ? FindInScene<RndAnimatable>(names.anim, false) : nullptr,
                   isMain ? FindInScene<UILabel>(names.button, false) : nullptr, names.cascade};
  }
  mCurrent = mNext = mOpenCascade = nullptr;
}

void MainPanel::RestoreStack() {
  for (size_t level = 0; level + 1 < mFocusStack.size(); ++level) {
    const int widget = mFocusStack[level].widget;
    if (widget < kNumMainWidgets) {
      mCurrent = &mWidgets[widget];
      mCurrent->PlayForward();
      ShowOnly(widget);
    }
    if (level + 2 == mFocusStack.size() && widget != kNoWidget) OpenCascade(mWidgets[widget]);
  }
  if (!Focus(mFocusStack.back().button)) Focus(kWidgets[kQuickplay].button);
  auto* highlight = FindInScene<DuviHighlight>("DuviHighlight.hlit", false);
  if (highlight && FocusComponent()) highlight->SetTarget(FocusComponent(), false);
}

void MainPanel::Exit() {
  mEntered = false;
  if (const UIComponent* focus = FocusComponent()) mFocusStack.back().button = focus->Name();
  UIPanel::Exit();
}

void MainPanel::Poll() {
  PollAnim(false);
  UIPanel::Poll();
}

void MainPanel::PollAnim(bool immediate) {
  if (mCurrent && !mCurrent->UpdateAnim(immediate) && mNext) SlideIn(*mNext);
  for (int i = 0; i < kNumMainWidgets; ++i) mWidgets[i].UpdateAlpha(immediate);
}

void MainPanel::OnPushFocus() {
  const UIComponent* focus = FocusComponent();
  if (!focus) return;
  const int index = FindWidget(focus->Name());
  mFocusStack.back() = {focus->Name(), index};
  if (index == kNoWidget) return;
  MainPanelWidget& widget = mWidgets[index];
  if (index < kNumMainWidgets) {
    SetNextAnim(widget);
    ShowOnly(index);
  } else {
    CloseCascade();
    OpenCascade(widget);
  }
  if (Focus(widget.Cascade())) mFocusStack.push_back({widget.Cascade()});
}

bool MainPanel::OnPopFocus() {
  if (mFocusStack.size() < 2) return false;
  mFocusStack.pop_back();
  CloseCascade();
  if (mFocusStack.size() == 1) {
    ShowOnly(kNoWidget);
    if (mCurrent) mCurrent->PlayBackward();
    mNext = nullptr;
  } else if (const int below = mFocusStack.end()[-2].widget; below != kNoWidget) {
    OpenCascade(mWidgets[below]);
  }
  mFocusStack.back().widget = kNoWidget;
  Focus(mFocusStack.back().button);
  return true;
}

float MainPanel::AnimFramesLeft() const {
  if (!mCurrent) return 0;
  return mNext ? kFramesWhileWaiting : mCurrent->FramesLeft();
}

void MainPanel::SetNextAnim(MainPanelWidget& widget) {
  if (!mCurrent || mCurrent == &widget) return SlideIn(widget);
  mNext = &widget;
  mCurrent->PlayBackward();
  CloseCascade();
}

void MainPanel::SlideIn(MainPanelWidget& widget) {
  mCurrent = &widget;
  mNext = nullptr;
  widget.PlayForward();
  OpenCascade(widget);
}

void MainPanel::OpenCascade(MainPanelWidget& widget) {
  mOpenCascade = &widget;
  widget.CascadeDown(*this);
}

void MainPanel::CloseCascade() {
  if (mOpenCascade) std::exchange(mOpenCascade, nullptr)->CascadeUp(*this);
}

void MainPanel::ShowOnly(int widget) {
  for (int i = 0; i < kNumMainWidgets; ++i)
    mWidgets[i].SetShowing(widget == kNoWidget || i == widget);
}

bool MainPanel::Focus(Symbol button) {
  auto* component = FindInScene<UIComponent>(button.View(), false);
  if (component) SetFocusComponent(component);
  return component != nullptr;
}

bool MainPanel::IsFocusedComponent(Vtn::Object* object) const {
  const UIPanel* panel = TheUI->FocusPanel();
  if (!object || !panel) return true;
  const auto* group = FindInScene<RndGroup>(MakeString("%s.grp", panel->Name()), false);
  return !group || group->Objects().contains(object);
}
