#pragma once

#include <memory>

#include "engine/obj/MsgSource.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/system/AutoTimer.h"
#include "engine/ui/HeldButtonPanel.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/Scoring.h"
#include "game/play/scoring/CrowdRating.h"
#include "game/play/session/ClockSmoother.h"
#include "game/play/session/GameResult.h"

class CrowdAudio;
class Game;

/// The panel of the in-game screen: it loads a song, makes the Game, runs its intro, polls it, and
/// tells its script type and its sinks how it ended. It also holds the game configuration and the
/// scoring rules, so scripts make it once, early, and keep it.
///
/// A song that cannot be played never finishes loading; the panel sends "song_failed" instead.
class GamePanel : public HeldButtonPanel, public MsgSource {
 public:
  enum GameState : int { kGameLoaded, kGameIntro, kGamePlaying, kGameOver };

  OBJ_CLASS_NAME("GamePanel")
  GamePanel();
  ~GamePanel() override;

  using HeldButtonPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Enter() override;
  void Poll() override;
  void Exit() override;
  void Unload() override;
  void SetPaused(bool paused) override;

  GameState GetGameState() const { return mGameState; }
  bool IsGameOver() const { return mGameState == kGameOver; }
  /// Of a game that is over.
  GameResult GetResult() const { return mResult; }
  /// Has the session end the game on every console.
  void SetGameOver(bool won);
  ExcitementLevel GetCrowdExcitement() const { return mExcitement; }

  /// Whether the game is to set the song clock.
  bool DrivesClock() const { return mDriveClock; }
  void SetDrivesClock(bool drives) { mDriveClock = drives; }
  float DeJitter(float ms) { return mClock.Smooth(ms); }
  void ResetJitter() { mClock.Reset(); }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

 private:
  void CreateGame();
  void SetPlayModeVariable() const;
  void ReportSongFailure();
  void Reset();
  void StartIntro();
  void StartGame();
  /// Steps through the whole song as fast as it can, and ends the program.
  [[noreturn]] void RunVocalTest();
  void SetPausedExceptCrowdAudio(bool paused);
  void SetExcitementLevel(ExcitementLevel level);
  void OnStartLoadSong(Symbol song);
  void OnStartSongNow();
  int OnGameEnded(GameResult result);

  GameConfig mConfig;
  Scoring mScoring;
  ObjDirPtr<ObjectDir> mBank;
  std::unique_ptr<Game> mGame;
  std::unique_ptr<CrowdAudio> mCrowdAudio;
  ObjPtr<Vtn::Object> mIntroShot{this};
  ClockSmoother mClock;
  Profiler mLoadProfiler{"game_panel_load"};
  GameState mGameState = kGameLoaded;
  GameResult mResult = kGameRestart;
  ExcitementLevel mExcitement = kNumExcitements;
  ExcitementLevel mLastExcitement = kNumExcitements;
  bool mStartPaused = false;
  bool mMultiEvent = false;  ///< Whether tasks outlive the panel's exit.
  bool mReplay = false;
  bool mDriveClock = true;
  bool mFailureReported = false;
};

extern GamePanel* TheGamePanel;
