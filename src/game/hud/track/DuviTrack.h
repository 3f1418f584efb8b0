#pragma once

#include <cstdint>

#include "engine/obj/ObjPtr.h"
#include "game/hud/meters/TrackInstrument.h"

class DuviCrowdMeter;
class DuviPowerMeter;
class EventTrigger;
class GemTrackDir;
class RndDir;
class StreakMeter;
class Task;
class TrackInterface;
class TrackPanelDirBase;
class VocalTrackDir;

/// What the scenes of gem tracks and of the vocal lane have in common: the meters and feedback
/// around one player's track, and how they answer the events of a song. Any meter, scene or trigger
/// may be missing, and its step is then skipped.
///
/// A scene mixes it in, lists it among the bases in its Handle and SyncProperty, and calls
/// LoadTrack and CopyTrack.
class DuviTrack {
 public:
  explicit DuviTrack(Vtn::Object* owner);
  virtual ~DuviTrack();

  DataNode Handle(DataArray* msg, bool warn);
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  virtual RndDir* ThisDir() = 0;
  const RndDir* ThisDir() const { return const_cast<DuviTrack*>(this)->ThisDir(); }
  const String& ThisName() const;
  virtual GemTrackDir* AsGemTrackDir() { return nullptr; }
  virtual VocalTrackDir* AsVocalTrackDir() { return nullptr; }
  /// Null when the scene is not in a track panel's scene.
  TrackPanelDirBase* MyTrackPanelDir() const;

  // Set-up

  /// Binds the scene to its game track, unless that is null, and resets it.
  void Init(Vtn::Object* track);
  TrackInterface* Parent() const { return mParent; }
  Symbol Instrument() const { return mInstrument; }
  void SetMaxMultiplier(int multiplier);
  void CombineStreakMultipliers(bool combine);
  void SetNoOverdrive();
  /// `remoteFade` is the opacity of a remote player's track.
  virtual void SetPlayerLocal([[maybe_unused]] float remoteFade) {}
  /// The panel has settled which tracks show.
  virtual void UpdateConfiguration() {}
  void SetupPlayerIntro();
  void SetupCrowdMeter();

  // The scenes that the panel lends the track

  void SetPlayerIntro(RndDir* scene);
  void SetPopupObject(RndDir* scene);
  void SetPlayerFeedback(RndDir* scene);
  void SetFailedFeedback(RndDir* scene);
  /// It is told "end_game_start_inst" and "end_game_end".
  void SetFinaleTarget(Vtn::Object* target) { mFinaleTarget = target; }
  RndDir* PopupObject() const { return mPopupObject; }
  RndDir* PlayerFeedback() const { return mPlayerFeedback; }
  DuviPowerMeter* GetPowerMeter() const { return mPowerMeter; }
  StreakMeter* GetStreakMeter() const { return mStreakMeter; }

  // The player

  bool HasNetPlayer() const;
  bool HasLocalPlayer() const;
  /// Has a net player, or pretends to.
  bool IsRemote() const { return mSimulatedNet || HasNetPlayer(); }
  int GetPlayerDifficulty() const;
  String GetUserName() const;
  String GetTrackIcon() const;

  // The course of a song

  virtual void Reset();
  /// The scene's own share of Reset.
  virtual void TrackReset() {}
  virtual void PlayIntro();
  virtual void Retract(bool immediate);
  /// Between PlayIntro and Retract.
  bool InPlay() const { return mInPlay; }
  void GameWon();
  void GameOver();
  /// `nanoseconds` is the time of the machine's clock.
  void StartFinale(int64_t nanoseconds);
  void ClearFinaleHelp();

  // Dropping out and coming back

  virtual void DisablePlayer(int reason);
  void FailedTask(bool disconnected, int reason);
  virtual void SavePlayer();
  void EnablePlayer();
  bool IsDisabled() const { return mDisabled; }
  /// These two show and hide the band mates' hint to save the player.
  void PlayerDisabled();
  void PlayerSaved();

  // Streaks. `step` is the number of notes from one multiplier to the next.

  void SetMultiplier(int multiplier);
  virtual void SetStreak(int streak, int multiplier, int step);
  virtual void BreakStreak();
  virtual void SuperStreak(bool on);
  virtual void RefreshStreakMeter(int streak, int multiplier, int step);

  // Energy and the crowd

  virtual void RefreshOverdrive(float energy, bool ready);
  virtual void Deploy();
  virtual void StopDeploy();
  /// Null unless the game mode keeps it up to date.
  DuviCrowdMeter* GetCrowdMeter() const;
  void SetCrowdRating(float rating, CrowdMeterState state);

  // Phrases, solos and the coda. The `guilty` player is the one who missed.

  virtual void SpotlightPhraseSuccess();
  void SpotlightFail(bool guilty);
  virtual void SetTambourine(bool) {}
  void FillReset();
  void SoloStart();
  void SoloHit(int percent);
  void SoloEnd(int score, Symbol rating);
  void SoloHide();
  virtual void EnterCoda();
  void CodaFail(bool guilty);
  void CodaSuccess();

  void PopupHelp(Symbol help, bool show);
  void ResetPopup();

 protected:
  void LoadTrack(BinStream& in, bool proxy, bool loadingProxyFromDisk, bool skipProxyObjects);
  void CopyTrack(const DuviTrack* from);

  bool IsSimulatedNet() const { return mSimulatedNet; }
  void SetStreakMeter(StreakMeter* meter);
  int MaxMultiplier() const { return mMaxMultiplier; }
  bool InSuperStreak() const { return mSuperStreak; }
  EventTrigger* IntroTrig() const { return mIntroTrig; }
  EventTrigger* ResetTrig() const { return mResetTrig; }
  EventTrigger* RetractTrig() const { return mRetractTrig; }
  /// Fires the scene's trigger of that name, if it has one.
  void FireSceneTrigger(std::string_view name);
  /// Whether there is a game mode, and its property is not zero.
  bool GameModeFlag(Symbol property) const;
  /// Whether the players are one band.
  static bool IsCoop();

 private:
  Vtn::Object* FindGameMode() const;
  DuviCrowdMeter* UsableCrowdMeter() const;
  TrackInstrument DisplayInstrument() const { return GetTrackInstrument(mInstrument); }
  void ResetMeters();
  void ResetFeedback();
  void ShowPlayerIntro();
  void EnableOnPanel();
  void ShowDuviMultiplier();

  Symbol mInstrument;
  bool mDisabled = false;
  bool mSimulatedNet = false;
  bool mInPlay = false;
  bool mNoOverdrive = false;
  bool mSuperStreak = false;
  bool mWarningShown = false;
  int mMaxMultiplier;  ///< The super streak starts here.

  ObjPtr<TrackInterface> mParent;
  ObjPtr<DuviPowerMeter> mPowerMeter;
  ObjPtr<StreakMeter> mStreakMeter;
  ObjPtr<RndDir> mPlayerIntro;
  ObjPtr<RndDir> mPopupObject;
  ObjPtr<RndDir> mPlayerFeedback;
  ObjPtr<RndDir> mFailedFeedback;

  ObjPtr<EventTrigger> mRetractTrig;
  ObjPtr<EventTrigger> mResetTrig;
  ObjPtr<EventTrigger> mDeployTrig;
  ObjPtr<EventTrigger> mStopDeployTrig;
  ObjPtr<EventTrigger> mIntroTrig;

  Symbol mCurrentHelp;
  bool mHelpShown = false;

  ObjPtr<Vtn::Object> mFinaleTarget;
  std::optional<int64_t> mFinaleStart;  ///< While the finale's help is up.

  ObjPtr<Task> mHideTask;  ///< Takes the player's name away after the intro.
  ObjPtr<Task> mFailedTask;
};
