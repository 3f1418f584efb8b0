#pragma once

#include <optional>

#include "engine/ui/PanelDir.h"
#include "game/hud/meters/SceneParts.h"

class DuviCrowdMeter;
class DuviTrack;
class EndingBonus;
class GemTrackDir;
class TrackPanelInterface;

/// The two sides of a battle against a rival's result.
struct BattleSetup {
  int target = 0;
  String name;
  String rivalName;
  String logo;
  String rivalLogo;
  bool hasRival = false;  ///< False for the band that sets the first result.
  Symbol winMetric;
};

/// The scene of the track panel, which owns it: every player's track, and the band's meters. Any of
/// its objects may be missing, and the steps that need it are then skipped.
///
/// A layout is an object of the scene, whose script type places everything when it is sent "apply".
class TrackPanelDirBase : public PanelDir {
 public:
  TrackPanelDirBase();
  ~TrackPanelDirBase() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  SceneParts& Parts() { return mParts; }
  void SetTrackPanel(TrackPanelInterface* panel);

  // Layout

  /// Decides which tracks show, and where.
  virtual void ConfigureTracks() = 0;
  virtual void ResetPlayers() {}
  Vtn::Object* Configuration() const { return mConfiguration; }
  /// Applies the layout. Null does nothing.
  void SetConfiguration(Vtn::Object* layout);
  /// Whether so many tracks show that they leave their glows out.
  bool IsReducedDetail() const { return mReducedDetail; }
  bool HudShowing();
  void SetHudShowing(bool showing);

  // The course of a song

  virtual void Reset() = 0;
  virtual void ResetAll() {}
  virtual void PlayIntro() {}
  virtual void GameOver() {}
  virtual void StartFinale() {}
  virtual void SoloEnd(DuviTrack* track, int score, Symbol rating) = 0;
  virtual void DisablePlayer([[maybe_unused]] Symbol instrument,
                             [[maybe_unused]] bool disconnected) {}
  virtual void EnablePlayer([[maybe_unused]] Symbol instrument) {}

  // The band's meters

  virtual void SetMultiplier(int) {}
  virtual void SetCrowdRating(float) {}
  virtual DuviCrowdMeter* GetCrowdMeter() { return nullptr; }

  // Unison phrases and the coda

  virtual void UnisonStart() {}
  virtual void UnisonEnd() {}
  virtual void UnisonSucceed() {}
  virtual void Coda() = 0;
  virtual void CodaEnd() = 0;
  virtual void SetCodaScore(int) {}
  virtual void CodaSuccess() {}
  virtual void H2HCodaSuccess(DuviTrack*) {}
  virtual EndingBonus* GetEndingBonus() { return nullptr; }
  virtual EndingBonus* GetIndivEndingBonus(DuviTrack*) { return nullptr; }

  // Two sides

  /// Positive when the right or lower side leads. The trend is by default the change since the last
  /// call. The meter's script decides who is winning, and that side's glow follows shortly.
  void SetScoreDiff(int difference, std::optional<int> trend);
  void SetApplauseMeterScale(int maxDifference, int tieWindow);
  virtual void SetupApplauseMeter(const BattleSetup&) {}
  virtual void FadeDaziDuviNames([[maybe_unused]] bool in) {}
  virtual bool IsH2HVocalGame() const { return false; }

 protected:
  static bool IsRegularAspect();

  /// Null for a scene that is shown on its own.
  TrackPanelInterface* Panel() const { return mPanel; }
  RndDir* DifferenceMeter() const { return mDifferenceMeter; }
  /// The scene that glows while the first (0) or second (1) side leads.
  RndDir* GlowScene(int side) const { return side == 0 ? mFirstGlow : mSecondGlow; }
  void BindSides(std::string_view meter, std::string_view firstGlow, std::string_view secondGlow);

  /// From left to right. Tells each its place, and lends it the feedback scenes of that place.
  void SetGemTracks(const std::vector<GemTrackDir*>& tracks);
  int NumGemTracks() const { return static_cast<int>(mGemTracks.size()); }
  /// Null outside the row.
  GemTrackDir* GetGemTrack(int index) const;
  /// One of a numbered family, such as "popup_help_01" for place 0.
  RndDir* FindForPlace(std::string_view family, int place);
  /// The more skilled the local players, the faster the gems come.
  void UpdateTrackSpeed();
  void SetPlayerLocal(DuviTrack& track);
  void HandleNoHudModifier();

 private:
  bool ModifierActive(Symbol modifier);
  /// From 0 for easy to 1 for expert.
  float AverageDifficulty() const;
  void ToggleSurface();
  void ToggleNowbar();
  void OnSetWinningGlow(int winner);
  void OnForEachConfigObj(DataArray* msg);

  SceneParts mParts{*this};
  float mViewTimeEasy = 0;  ///< Seconds from a track's far end to its now bar.
  float mViewTimeExpert = 0;
  float mNetTrackAlpha = 0;
  ObjPtr<Vtn::Object> mConfiguration{this};
  ObjPtrList<RndTransformable> mConfigurableObjects{this};
  ObjPtrList<GemTrackDir> mGemTracks{this};
  bool mReducedDetail = false;
  ObjPtr<TrackPanelInterface> mPanel{this};

  ObjPtr<RndDir> mDifferenceMeter{this};
  ObjPtr<RndDir> mFirstGlow{this};
  ObjPtr<RndDir> mSecondGlow{this};
  ObjPtr<Task> mGlowTask{this};
};
