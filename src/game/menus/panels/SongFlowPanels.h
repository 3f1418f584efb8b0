#pragma once

#include "engine/ui/UIPanel.h"

/// Keeps its screen up for the type's "min_time", in seconds.
class NextSongPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("NextSongPanel")

  void Enter() override;
  bool Exiting() override;

 private:
  float mEnterTime = 0;  ///< UI seconds.
};

/// Shows the band while a song loads.
class LoadingPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("LoadingPanel")

  void Load() override;
  void Enter() override;
  void Poll() override;
  void Unload() override;
};
