#pragma once

#include "engine/ui/UIScreen.h"

struct UIComponentFocusChangeMsg;

/// The base of the front end's screens. It fades the help bar in and out with itself, and while a
/// band event is current it hands its input to the event's dialog.
class DuviScreen : public UIScreen {
 public:
  OBJ_CLASS_NAME("DuviScreen")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter(UIScreen* from) override;
  void Exit(UIScreen* to) override;
  bool InComponentSelect() const override;

  bool IsEventDialogOnTop() const;

 private:
  DataNode OnInput(DataArray* msg);
  DataNode OnFocusChange(const UIComponentFocusChangeMsg& msg);
};
