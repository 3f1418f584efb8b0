#pragma once

#include <array>

#include "engine/ui/UIPanel.h"
#include "game/menus/overlays/HelpBarWidget.h"

/// The strip at the foot of the front end that says what the buttons do, with the icons of those
/// instruments that may press them. TheDuviUI draws it over every screen. A screen or a band event
/// sets it up with the messages that it takes, listed in its type:
///
///   (helpbar ((confirm helpbar_select) (cancel helpbar_back) (no_vocal_icon)))
class HelpBarPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("HelpBarPanel")

  enum WidgetId : int {
    kCancel,
    kStateConfirm,
    kConfirm,
    kViewModify,
    kOption,
    kOption1,
    kOption2,
    kWaiting,
    kStart,
    kNumWidgets,
  };

  static inline HelpBarPanel* sInstance = nullptr;

  /// The list in the object's type; null when there is none.
  static DataArrayPtr ConfigOf(Vtn::Object* object);

  HelpBarPanel();
  ~HelpBarPanel() override { sInstance = nullptr; }

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
  void Draw() override;

  /// Hides what the list does not name; null hides everything.
  void SetConfig(DataArray* config);
  /// The same until the band event is dismissed.
  void DuviEventStartHelpbar(DataArray* config) { UpdateConfig(config, false); }
  /// Sets it up anew for the current screen, by that one's "show_help" if it has one.
  void Refresh();
  /// Whether anybody has set it up since ClearConfigured.
  bool IsConfigured() const { return mConfigured; }
  void ClearConfigured() { mConfigured = false; }

  void FadeIn();
  void FadeOut();
  void UpdateIcons();
  /// 100 for each row.
  int GetHeightFrame() const { return mHeightFrame; }

 private:
  /// For a guitar, drums and a microphone.
  template <class T>
  using PerInstrument = std::array<T, 3>;

  void UpdateConfig(DataArray* config, bool store);
  void DoUpdateConfig(const DataArray* config, bool store);
  void MarkChanged() { mConfigured = mHeightDirty = mIconsDirty = true; }

  void OnUpdateWidget(WidgetId id, DataArray* msg);
  void OnMinHeight(DataArray* msg);
  void HideIcons(int instrument);
  void OnInputStatusChanged();
  void OnTransitionComplete();
  void OnEventDismiss();

  /// `direction` is 1 for a row that grows to the right, and -1 for one that grows to the left.
  void LayOutRow(WidgetId id, int direction, const PerInstrument<int>& widths,
                 const PerInstrument<bool>& shown);
  void LayOutStart();
  int RowsNeeded() const;
  void PollFade();
  void PollHeight();

  std::array<HelpBarWidget, kNumWidgets> mWidgets;
  HelpBarWidget::Timing mTiming;
  bool mConfigured = false;
  DataArrayPtr mSetDuringEvent;

  ObjPtr<RndGroup> mHeightGroup{this};
  bool mHeightDirty = false;
  int mTargetHeight = 0;
  int mHeightFrame = 0;
  int mMinRows = 1;
  bool mKeepHeight = false;  ///< Set by the first text, so that the bar stays between screens.

  ObjPtr<RndAnimatable> mFadeAnim{this};
  float mFadeTarget = 1;
  float mFade = 1;

  bool mIconsDirty = false;
  PerInstrument<bool> mIconsWanted{true, true, true};
  PerInstrument<int> mIconWidths{22, 22, 22};
  int mStartIconWidth = 22;
  int mOptionIconWidth = 22;
  int mLabelSpace = 3;
};
