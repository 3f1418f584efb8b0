#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "game/hud/panel/TrackPanelInterface.h"
#include "game/track/panel/CameraTweaker.h"
#include "game/track/panel/ScoreTrend.h"

class EndingBonus;
class Player;
class Scoreboard;
class Track;
class TrackPanelDirBase;

/// The panel that holds every player's note track during a song. It owns a Track for each
/// participant, binds it to its part of the panel's scene, and feeds that scene's meters from the
/// game. It draws nothing until scripts have sent it "reset".
class TrackPanel : public TrackPanelInterface {
 public:
  OBJ_CLASS_NAME("TrackPanel")

  TrackPanel();
  ~TrackPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Unload() override;
  void Poll() override;
  void Draw() override;

  /// Null until it has loaded.
  TrackPanelDirBase* Scene() const { return mScene; }
  /// Binds the tracks and scoreboards to the scene.
  void Reload();
  /// At the start of each attempt.
  void Reset();

  // Tracks. Each getter gives null when there is none.

  /// The leftmost.
  Track* GetTrack() const;
  Track* GetTrack(int player) const;
  /// By player number, or the first of a track type.
  Track* GetTrack(const DataNode& key) const;
  /// The index of the player's track, or 0.
  int GetTrackNum(int player) const;
  void SetSmasherGlowing(int lane, bool glowing);
  void PopSmasher(int lane);

  // Meters

  /// The slot of the band's first player, or -1.
  int DuviNumToSlot(int band) const;
  void UnisonPlayerSuccess(Player* player);
  void SetPlayStarSfx(bool play);
  /// Stages a battle against an accumulated score.
  void SetDaziTarget(int start, int target);

  std::vector<TrackInstrument> GetTrackOrder(bool leaveOutVocals) const override;
  int GetNumPlayers() const override;
  bool InGame() const override;
  bool IsGameOver() const override;
  bool GetNoCrowdMeter() const override;
  int GetGameExcitement() const override;
  void PushCrowdReaction(bool cheer) override;
  bool ShowApplauseMeter() const override;
  void SetWinningGlow(int winner, RndDir* first, RndDir* second) const override;
  int MaxDeltaPoints() const override;
  int GetTieWindow() const override;

 private:
  /// The displays of a band, either of which may be missing, and what they were last told.
  struct BandDisplay {
    int band = 0;
    ObjPtr<Scoreboard> scoreboard;
    ObjPtr<EndingBonus> endingBonus;  ///< Only in versus play.
    std::optional<float> score;
    std::optional<float> stars;
  };
  struct Battle {
    float start = 0;  ///< In the unit of the win metric, as is the target.
    float target = 0;
    float namesOutMs = 0;
    float namesInMs = 0;
    bool namesFaded = false;
  };

  void CreateTracks();
  void CleanUpTracks();
  void BindTrack(Track& track, int index);
  void FindVersusDisplays();
  void FindBandDisplays();
  void SetUpBattle();
  void OnForEachTrack(DataArray* msg);
  template <void (Track::*kOperation)()>
  void OnEveryTrack();
  void ToggleCamTweaking();

  void PollMeters(float ms);
  void PollScoreboard(BandDisplay& display);
  void PollScoreDifference(float ms);
  void PollBattle();
  void PollBattleNames(float ms);
  void PollCoda();
  void ExportScoreDiff(int difference);
  void ExportScoreDiffAndTrend(int difference);

  std::vector<std::unique_ptr<Track>> mTracks;  ///< In the order of the users' slots.
  ObjPtr<TrackPanelDirBase> mScene{this};
  std::vector<BandDisplay> mDisplays;
  bool mFirstBandOnRight = false;
  bool mHasReset = false;
  int mFrame = 0;  ///< Polls since the reset.
  ScoreTrend mTrend;
  Battle mBattle;
  std::optional<CameraTweaker> mCameraTweaker;
};

/// The one that the game mode names. Null, and reported, when it is missing.
TrackPanel* GetTrackPanel();
/// Its scene; also null while that is not loaded.
TrackPanelDirBase* GetTrackPanelDir();
