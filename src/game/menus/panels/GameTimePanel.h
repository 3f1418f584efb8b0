#pragma once

#include "engine/system/Timer.h"
#include "engine/ui/UIPanel.h"

/// For a screen over a loaded game: it takes the song clock from the game and runs it on in real
/// time, at the tempo of the last frame, until it is unloaded. Meanwhile loading gets less of each
/// frame. It polls neither its type nor a scene.
class GameTimePanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("GameTimePanel")

  using UIPanel::Load;
  void Load() override;
  void Unload() override;
  void Enter() override;
  void Poll() override;

 private:
  void AdvanceClock(float seconds) const;

  Timer mFrameTimer;
  float mBeatsPerSecond = 0;
};
