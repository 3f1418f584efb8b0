#pragma once

#include "engine/ui/UIPanel.h"
#include "game/menus/training/lessons/TutorialPanel.h"

/// Draws some groups of the last lesson's scene at its own place among a screen's panels, so that
/// one scene can lie both behind the tracks and before them.
class TutorialDrawPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("TutorialDrawPanel")

  /// Makes `lesson` the active panel of each of the three kinds that exists.
  static void ShowEverywhere(TutorialPanel* lesson);

  ~TutorialDrawPanel() override;

  void SetActivePanel(TutorialPanel* lesson) { mActivePanel = lesson; }
  void Draw() override;

 protected:
  /// Puts itself into `global` for as long as it lives, or until a newer panel does.
  explicit TutorialDrawPanel(TutorialDrawPanel*& global);

 private:
  virtual void SpecialDraw(const TutorialPanel& lesson) const = 0;

  TutorialDrawPanel*& mGlobal;
  ObjPtr<TutorialPanel> mActivePanel{this};
};

extern TutorialDrawPanel* TheTutorialBackgroundPanel;
extern TutorialDrawPanel* TheTutorialTVScreenPanel;
extern TutorialDrawPanel* TheTutorialTVOverlayPanel;

class TutorialBackgroundPanel : public TutorialDrawPanel {
 public:
  OBJ_CLASS_NAME("TutorialBackgroundPanel")
  TutorialBackgroundPanel() : TutorialDrawPanel(TheTutorialBackgroundPanel) {}

 private:
  void SpecialDraw(const TutorialPanel& lesson) const override;
};

/// What frames the game.
class TutorialTVScreenPanel : public TutorialDrawPanel {
 public:
  OBJ_CLASS_NAME("TutorialTVScreenPanel")
  TutorialTVScreenPanel() : TutorialDrawPanel(TheTutorialTVScreenPanel) {}

 private:
  void SpecialDraw(const TutorialPanel& lesson) const override;
};

/// What lies over the game.
class TutorialTVOverlayPanel : public TutorialDrawPanel {
 public:
  OBJ_CLASS_NAME("TutorialTVOverlayPanel")
  TutorialTVOverlayPanel() : TutorialDrawPanel(TheTutorialTVOverlayPanel) {}

 private:
  void SpecialDraw(const TutorialPanel& lesson) const override;
};
