#pragma once

#include <optional>

#include "engine/os/input/JoypadData.h"
#include "game/menus/shell/DuviScreen.h"

class DuviUser;

/// A screen that brings up the save screen whenever somebody's data is still to be loaded. It can
/// keep one button press meanwhile, and plays it to itself when the loading is over.
class AutoloadScreen : public DuviScreen {
 public:
  OBJ_CLASS_NAME("AutoloadScreen")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter(UIScreen* from) override;
  void Exit(UIScreen* to) override;

  /// The first press stays.
  void RegisterButtonPress(int pad, int user, JoypadButton button, JoypadAction action);
  void ClearButtonPress() { mPress.reset(); }

  void AttemptToAutoload();
  void AttemptToProcessButtonMessage();

 private:
  struct Press {
    int pad = -1;
    int user = -1;
    JoypadButton button{};
    JoypadAction action = kActionNone;
  };

  /// Whether this is the current screen, with nothing under way.
  bool IsAtRest() const;
  void OnRegisterUserConfirm(DuviUser* user);
  void OnProfileActivated(int pad, int user, JoypadButton button, JoypadAction action);
  DataNode OnChanceToLoad();
  DataNode OnTransitionComplete();
  DataNode OnSaveLoadAllComplete();

  std::optional<Press> mPress;
};
