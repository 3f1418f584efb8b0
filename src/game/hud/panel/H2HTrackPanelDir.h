#pragma once

#include <array>

#include "game/hud/panel/TrackPanelDirBase.h"

/// The track panel's scene for two players who compete on tracks of one kind, in a score duel or a
/// tug of war.
class H2HTrackPanelDir : public TrackPanelDirBase {
 public:
  OBJ_CLASS_NAME("H2HTrackPanelDir")

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void SyncObjects() override;

  void ConfigureTracks() override;
  void Reset() override;
  void ResetAll() override;
  void PlayIntro() override;
  void GameOver() override;
  /// The two results show together, when the second comes in.
  void SoloEnd(DuviTrack* track, int score, Symbol rating) override;

  void Coda() override;
  void CodaEnd() override;
  void H2HCodaSuccess(DuviTrack* track) override;
  EndingBonus* GetIndivEndingBonus(DuviTrack* track) override;
  bool IsH2HVocalGame() const override { return mVocalGame; }

 private:
  static constexpr int kNumSides = 2;

  struct Solo {
    int side = 0;
    int score = 0;
    Symbol rating;
  };

  /// Null until the tracks have been configured, and when the scene lacks it.
  DuviTrack* GetTrack(int side) const;
  std::vector<DuviTrack*> Tracks() const;
  /// Nothing, and reported, for a track of another scene.
  std::optional<int> SideOf(const DuviTrack* track) const;
  /// False until the tracks have been configured.
  template <int kSide>
  bool SyncSimulatedNet(DataNode& value, DataArray* path, int index, PropOp op);

  void ConfigureGemDuel();
  void ConfigureVocalDuel();
  RndDir* FindEffectSelector(const DuviTrack& track, int side);
  void SetupH2HIcons(int side);

  std::array<ObjPtr<RndDir>, kNumSides> mTrackScenes;
  std::array<ObjPtr<EndingBonus>, kNumSides> mEndingBonuses;  ///< A vocal duel has none.
  Symbol mInstrument;
  bool mScoreDuel = false;
  bool mVocalGame = false;
  std::optional<Solo> mPendingSolo;
  int mTestScore = 0;  ///< For scripts.
};
