#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/os/input/JoypadMgr.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/ui/UIPanel.h"

/// A panel whose type names actions that do one thing when tapped and another when held:
///
///   (held_buttons (action seconds) ...)
///
/// Its script gets "on_button_held" once the time is up, or "button_down" at an earlier release.
class HeldButtonPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("HeldButtonPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

  /// Reads the type again, and forgets the presses that are undecided.
  void UpdateHeldButtons();

 private:
  struct PressRec {
    ButtonDownMsg msg;
    float time = 0;  ///< UI seconds.
  };

  struct StrActionRec {
    JoypadAction action = kActionNone;
    float holdSeconds = 0;
    std::array<std::optional<PressRec>, JoypadMgr::kNumUsers> presses{};  ///< By user number.
  };

  DataNode OnMsg(const ButtonDownMsg& msg);
  /// Forgets the presses that have turned out to be holds or taps, and gives their messages.
  std::vector<Message> TakeDecidedPresses();

  std::vector<StrActionRec> mHeldButtons;
};
