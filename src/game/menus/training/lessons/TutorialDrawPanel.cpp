#include "game/menus/training/lessons/TutorialDrawPanel.h"

TutorialDrawPanel* TheTutorialBackgroundPanel = nullptr;
TutorialDrawPanel* TheTutorialTVScreenPanel = nullptr;
TutorialDrawPanel* TheTutorialTVOverlayPanel = nullptr;

void TutorialDrawPanel::ShowEverywhere(TutorialPanel* lesson) {
  for (TutorialDrawPanel* panel :
       {TheTutorialBackgroundPanel, TheTutorialTVScreenPanel, TheTutorialTVOverlayPanel}) {
    if (panel) panel->SetActivePanel(lesson);
  }
}

TutorialDrawPanel::TutorialDrawPanel(TutorialDrawPanel*& global) : mGlobal(global) {
  mGlobal = this;
}

TutorialDrawPanel::~TutorialDrawPanel() {
  if (mGlobal == this) mGlobal = nullptr;
}

void TutorialDrawPanel::Draw() {
  UIPanel::Draw();
  if (mActivePanel && mActivePanel->GetState() != kUnloaded) SpecialDraw(*mActivePanel);
}

void TutorialBackgroundPanel::SpecialDraw(const TutorialPanel& lesson) const {
  lesson.DrawBackground();
}

void TutorialTVScreenPanel::SpecialDraw(const TutorialPanel& lesson) const {
  lesson.DrawTVScreen();
}

void TutorialTVOverlayPanel::SpecialDraw(const TutorialPanel& lesson) const {
  lesson.DrawTVOverlay();
}
