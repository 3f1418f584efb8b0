#pragma once

#include <memory>

#include "engine/ui/UIPanel.h"

class Fader;

/// The panel of a song that is being practised. It fades the song, keeps the pitch of the player's
/// part at another speed, and then clicks the beat in place of the band. Its type does the rest.
class PracticePanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("PracticePanel")

  PracticePanel();
  ~PracticePanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;

  /// 1 is full speed.
  void SetPitchShiftRatio(float ratio);
  bool InVocalMode() const { return mVocalMode; }

 private:
  void OnFadeSongOut(float seconds);
  void OnFadeSongIn(float seconds);
  void OnPracticeMetronome(Symbol click);

  std::unique_ptr<Fader> mSongFader;
  float mSpeedRatio = 1;
  bool mVocalMode = false;
};
