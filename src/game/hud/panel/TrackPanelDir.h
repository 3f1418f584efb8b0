#pragma once

#include <array>
#include <vector>

#include "game/hud/meters/TrackInstrument.h"
#include "game/hud/panel/TrackPanelDirBase.h"

class EventTrigger;
class Scoreboard;

/// The track panel's scene for one band: a track for each instrument, named after it, of which
/// those show that are being played.
class TrackPanelDir : public TrackPanelDirBase {
 public:
  OBJ_CLASS_NAME("TrackPanelDir")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void SyncObjects() override;
  void Enter() override;

  /// Played or not. Null when the scene lacks it.
  DuviTrack* GetTrack(TrackInstrument instrument) const;
  void ConfigureTracks() override;
  void ResetPlayers() override { mPlayed.fill(0); }

  void Reset() override;
  void ResetAll() override;
  void PlayIntro() override;
  void GameOver() override;
  void GameWon();
  void GameLost();
  void StartFinale() override;
  void SoloEnd(DuviTrack* track, int score, Symbol rating) override;
  void DisablePlayer(Symbol instrument, bool disconnected) override;
  void EnablePlayer(Symbol instrument) override;

  void SetMultiplier(int multiplier) override;
  void SetCrowdRating(float rating) override;
  DuviCrowdMeter* GetCrowdMeter() override { return mCrowdMeter; }

  void UnisonStart() override;
  void UnisonEnd() override;
  void UnisonSucceed() override;
  void Coda() override;
  void CodaEnd() override;
  void SetCodaScore(int score) override;
  void CodaSuccess() override;
  EndingBonus* GetEndingBonus() override { return mEndingBonus; }

  void SetupApplauseMeter(const BattleSetup& battle) override;
  void FadeDaziDuviNames(bool in) override;

 private:
  struct StreakOffsets {
    float drum = 0;
    float guitar = 0;
  };

  template <TrackInstrument kInstrument>
  int& Played() {
    return mPlayed[kInstrument];
  }
  /// Vocals first.
  std::vector<DuviTrack*> PlayedTracks() const;
  std::vector<TrackInstrument> PlayedOf(std::initializer_list<TrackInstrument> instruments) const;
  bool HasGemPlayer() const;
  GemTrackDir* GemScene(TrackInstrument instrument) const;

  void ArrangeGemTracks(bool practice);
  void PlaceDrumStreakMeter(const std::vector<TrackInstrument>& order);
  void ApplyLayout();
  void ArrangeAroundVocals(bool practice);
  void SetUpEffectSelectors(bool practice);
  void SetUpCrowdMeter(bool practice);
  void SetUpPlayedTracks();

  void ResetEndingBonus();
  void ResetScoreDisplays();
  /// Null unless the game mode keeps it up to date.
  DuviCrowdMeter* LiveCrowdMeter();
  void ShowBattleSides(const BattleSetup& battle);
  void SetDaziDuviIcon(ObjectDir* scene, std::string_view logo);

  std::array<int, kNumTrackInstruments> mPlayed{};  ///< Not zero for a part that is played.
  std::array<ObjPtr<RndDir>, kNumTrackInstruments> mTrackScenes;
  std::optional<StreakOffsets> mAuthoredOffsets;
  ObjPtr<DuviCrowdMeter> mCrowdMeter{this};
  ObjPtr<EndingBonus> mEndingBonus{this};
  ObjPtr<Scoreboard> mScoreboard{this};

  ObjPtr<RndDir> mMultiplierDisplay{this};
  ObjPtr<EventTrigger> mMultiplierTrig{this};
  ObjPtr<Task> mMultiplierTask{this};
  bool mShowMultiplier = true;
  int mTestMultiplier = 1;  ///< For scripts.
};
