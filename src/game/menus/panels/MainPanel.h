#pragma once

#include <array>
#include <vector>

#include "engine/ui/UIPanel.h"

class MainPanel;
class RndAnimatable;
class UILabel;

/// One level of the main menu, which the panel owns: a main button whose sub-menu slides in, or a
/// sub-menu's own next level. The panel's script plays the cascade of the level's buttons.
class MainPanelWidget {
 public:
  MainPanelWidget() = default;
  /// `cascade` names the button that takes the focus. Each may be null or empty.
  MainPanelWidget(RndAnimatable* anim, UILabel* label, std::string_view cascade);

  void PlayForward();
  void PlayBackward();
  /// Moves a frame, or all the way, and returns whether there is further to go.
  bool UpdateAnim(bool immediate);
  float FramesLeft() const;

  void SetShowing(bool showing) { mTargetAlpha = showing ? 1 : 0; }
  void UpdateAlpha(bool immediate);
  bool IsMoving() const { return mFrame != mTargetFrame || mAlpha != mTargetAlpha; }

  const String& Cascade() const { return mCascade; }
  void CascadeDown(MainPanel& panel);
  void CascadeUp(MainPanel& panel);

 private:
  ObjPtr<RndAnimatable> mAnim;
  ObjPtr<UILabel> mLabel;
  String mCascade;
  bool mCascading = false;
  float mFrame = 0;
  float mTargetFrame = 0;
  float mAlpha = 1;
  float mTargetAlpha = 1;
};

/// A main menu of six buttons that open into sub-menus. It keeps the buttons chosen so far, so that
/// going back retraces them, and any of its screens can be entered with the menu already open.
class MainPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("MainPanel")

  static constexpr int kNumMainWidgets = 6;
  static constexpr int kNumWidgets = 12;
  static constexpr int kNoWidget = kNumWidgets;

  struct FocusEntry {
    Symbol button;
    int widget = kNoWidget;  ///< The one that the button has opened.
  };

  MainPanel();
  ~MainPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

  /// Whether exactly one sub-menu is open.
  bool IsMainScreen() const { return mFocusStack.size() == 2; }
  void ResetStoredFocus();
  /// Opens the menu as that screen shows it, from the next entry on.
  void SetFocusForScreen(std::string_view screen);
  /// Whether the object is in the focus panel's group, or nothing says otherwise.
  bool IsFocusedComponent(Vtn::Object* object) const;

 private:
  void BuildWidgets();
  void RestoreStack();
  void PollAnim(bool immediate);

  void OnPushFocus();
  bool OnPopFocus();
  float AnimFramesLeft() const;

  void SetNextAnim(MainPanelWidget& widget);
  void SlideIn(MainPanelWidget& widget);
  void OpenCascade(MainPanelWidget& widget);
  void CloseCascade();
  /// kNoWidget shows them all.
  void ShowOnly(int widget);
  /// Returns whether the scene has that button.
  bool Focus(Symbol button);

  std::array<MainPanelWidget, kNumWidgets> mWidgets;
  MainPanelWidget* mCurrent = nullptr;
  MainPanelWidget* mNext = nullptr;  ///< Waits for mCurrent to slide out.
  MainPanelWidget* mOpenCascade = nullptr;
  std::vector<FocusEntry> mFocusStack;  ///< The root first; never empty.
  bool mEntered = false;
  String mPendingScreen;
};

extern MainPanel* TheMainPanel;
