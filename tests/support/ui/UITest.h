#pragma once

#include <utility>

#include "engine/os/input/VirtualPad.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "support/rnd/PictureTest.h"

using Lines = std::vector<String>;

/// The running interface, with a guitar plugged in and a plain look whose glyphs are squares. Its
/// camera sees what the default one does. Scripts leave a trace with {note word ...}.
class UITest : public PictureTest {
 protected:
  static constexpr double kFrameMs = 20;
  static constexpr int kSelectFrames = 3;

  /// What a test adds to the configuration, as script text.
  struct Config {
    std::string_view ui;       ///< Entries of the section "ui".
    std::string_view objects;  ///< Entries of the section "objects".
    std::string_view other;    ///< Whole sections.
  };

  explicit UITest(const Config& config = {});
  ~UITest() override;

  void Frames(int count = 1);
  /// Runs frames until the transition has ended.
  void Settle();
  /// Taps a button and runs a frame.
  void Tap(JoypadButton button);
  /// Makes a screen of one panel with these objects, and goes to it.
  void Show(std::string_view objects) { ShowScene(R"((PanelDir "menu"))" + String(objects)); }
  /// The same with a source that opens with its root.
  void ShowScene(std::string_view source);

  static PanelDir& Shown();
  template <class T>
  static T& Widget(std::string_view name) {
    return *Shown().Find<T>(name);
  }
  /// Runs script text with the shown panel as $this.
  static DataNode InPanel(std::string_view script);
  static String Focus() { return TheUI->FocusComponent() ? TheUI->FocusComponent()->Name() : ""; }
  static String Current() { return TheUI->CurrentScreen() ? TheUI->CurrentScreen()->Name() : ""; }
  /// What has been noted since the last call.
  static Lines Notes() { return std::exchange(sNotes, {}); }

  VirtualPad mPad{"wii_roguitar"};

 private:
  static DataNode Note(DataArray* call);

  static inline Lines sNotes;
};
