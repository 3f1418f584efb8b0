#pragma once

#include "game/menus/training/lessons/TutorialPanel.h"

/// The drum lesson: it sends its listeners "drum_hit" for each pad that is struck, whatever the
/// song is doing. Sound effects are silent while it is up, unless its type sets their volume.
class DrumTutorialPanel : public TutorialPanel {
 public:
  OBJ_CLASS_NAME("DrumTutorialPanel")

  DrumTutorialPanel();
  ~DrumTutorialPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  bool Swing(int slot, bool strum, bool down, bool shifted) override;

 private:
  /// Within the bar, from 0.
  int Get16th() const;

  ObjPtrList<Vtn::Object> mHitListeners{this};
};

extern DrumTutorialPanel* TheDrumTutorialPanel;
