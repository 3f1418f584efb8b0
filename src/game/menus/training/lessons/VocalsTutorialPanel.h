#pragma once

#include "game/menus/training/lessons/TutorialPanel.h"

/// The singing lesson. Sound effects are silent while it is up, unless its type sets their volume.
class VocalsTutorialPanel : public TutorialPanel {
 public:
  OBJ_CLASS_NAME("VocalsTutorialPanel")

  VocalsTutorialPanel();
  ~VocalsTutorialPanel() override;

  void Enter() override;
  void Exit() override;
};

extern VocalsTutorialPanel* TheVocalsTutorialPanel;
