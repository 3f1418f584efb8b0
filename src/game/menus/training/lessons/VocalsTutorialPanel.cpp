#include "game/menus/training/lessons/VocalsTutorialPanel.h"

#include "engine/math/Scalar.h"

VocalsTutorialPanel* TheVocalsTutorialPanel = nullptr;

VocalsTutorialPanel::VocalsTutorialPanel() : TutorialPanel("tutorials_vocals_main_panel") {
  TheVocalsTutorialPanel = this;
}

VocalsTutorialPanel::~VocalsTutorialPanel() {
  if (TheVocalsTutorialPanel == this) TheVocalsTutorialPanel = nullptr;
}

void VocalsTutorialPanel::Enter() {
  SetSFXVolume(kSilentDb);
  TutorialPanel::Enter();
}

void VocalsTutorialPanel::Exit() {
  TutorialPanel::Exit();
  SetSFXVolume(0);
}
