#pragma once

#include <list>
#include <memory>
#include <optional>

#include "engine/beatmatch/matcher/BeatMatchControllerSink.h"
#include "engine/system/Timer.h"
#include "engine/ui/UIPanel.h"
#include "game/menus/training/lessons/FreestyleAutoplay.h"

class Fader;
class RndDrawable;
class Sfx;
class VoiceMgr;

/// What the scripts of a lesson stand on, while the game panel plays its song: a clock that leaves
/// out pauses, a controller of its own on the pupil's pad, spoken lines, fades and flashes.
class TutorialPanel : public UIPanel, public BeatMatchControllerSink {
 public:
  OBJ_CLASS_NAME("TutorialPanel")

  /// `mainPanel` names the panel whose scene holds the groups that the draw panels show.
  explicit TutorialPanel(Symbol mainPanel = {});
  ~TutorialPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  using UIPanel::Load;
  void Load() override;
  void Unload() override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
  void SetPaused(bool paused) override;

  /// A user number, or -1.
  int GetTutorialPlayer() const { return mTutorialPlayer; }
  void SetTutorialPlayer(int userNum) { mTutorialPlayer = userNum; }
  /// Null unless the panel is up and its player has a controller that plays gems.
  BeatMatchController* GetController() const { return mController.get(); }
  void SetSFXVolume(float db);

  // For the draw panels. A group is drawn even if it is hidden from its own scene.

  void DrawBackground() const;
  void DrawTVScreen() const;
  void DrawTVOverlay() const;

 private:
  /// A drawable that is hidden again after so many polls.
  struct Flasher {
    ObjPtr<RndDrawable> drawable;
    int frames = 0;
  };

  void SetupJoypadMapping();
  void ResetController();
  void EnableController() { SetInputBlocked(false); }
  void DisableController() { SetInputBlocked(true); }
  void SetInputBlocked(bool blocked);

  void OnMakeFlash(DataArray* msg);
  void UpdateFlashers();
  void RenderGroup(std::string_view name) const;

  void StartAutoplayBRE(float maxGapSeconds, bool soundDrums);
  void StopAutoplayBRE() { mAutoplay.reset(); }

  void StartAmbientLoop();
  void StopAmbientLoop();
  void PauseAmbientLoop(bool pause);
  void FadeSong(float db, float seconds);
  void AbortVoice();
  void PauseVoice(bool pause);

  Symbol mMainPanel;
  int mTutorialPlayer = -1;
  Timer mClock;
  float mSeconds = 0;  ///< On the clock, at the last poll.
  std::unique_ptr<BeatMatchController> mController;
  std::unique_ptr<VoiceMgr> mVoice;  ///< While the panel is loaded.
  std::unique_ptr<Fader> mSongFader;
  ObjPtr<Sfx> mAmbience{this};
  bool mAmbiencePlaying = false;
  std::list<Flasher> mFlashers;
  std::optional<FreestyleAutoplay> mAutoplay;
};
