#pragma once

#include "engine/ui/UIPanel.h"

/// A panel whose type names actions that do one thing when tapped and another when held.
class HeldButtonPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("HeldButtonPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
};
