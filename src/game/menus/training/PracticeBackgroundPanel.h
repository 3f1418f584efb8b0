#pragma once

#include "engine/ui/UIPanel.h"

/// Shows a venue behind menus, through the camera shot that scripts name.
class PracticeBackgroundPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("PracticeBackgroundPanel")

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Ignores a name that is no shot, and the shot that is showing.
  void SelectCam(std::string_view name);
};
