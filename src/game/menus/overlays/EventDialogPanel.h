#pragma once

#include "engine/ui/UIPanel.h"

struct DuviEventStartMsg;

/// The dialog of the current band event, whose definition is this panel's type for as long as the
/// event lasts. TheDuviUI draws it over every screen.
class EventDialogPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("EventDialogPanel")

  EventDialogPanel();

  DataNode Handle(DataArray* msg, bool warn) override;
  /// The first draw enters the panel instead.
  void Draw() override;

 private:
  bool OnEventStart(const DuviEventStartMsg& msg);
  bool OnEventDismiss();
  void ShowHelp();
};
