#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/beatmatch/matcher/BeatMatchSink.h"
#include "game/play/gems/CodaPoints.h"
#include "game/play/gems/Finale.h"
#include "game/play/gems/HeldNote.h"
#include "game/play/gems/Solo.h"
#include "game/play/player/Player.h"

class BeatMaster;
class BeatMatchController;
class BeatMatcher;
class FillInfo;
class FxSend;
class GemTrack;
class GemTrackDir;
class GuitarFx;
class MasterAudio;
struct GameGem;
struct PlayerState;

/// The player of a guitar, bass or drum part. It owns the controller and the beat matcher, and
/// turns what the matcher reports into points, crowd rating, and what its track shows.
class GemPlayer : public Player, public BeatMatchSink {
 public:
  static constexpr int kNumLanes = 5;
  static constexpr int kNoGem = -1;
  static bool IsLane(int slot) { return slot >= 0 && slot < kNumLanes; }

  OBJ_CLASS_NAME("GemPlayer")
  GemPlayer(DuviUser* user, BeatMaster* conductor, Duvi* band, int trackNum);
  ~GemPlayer() override;

  // Loading and transport

  void SetTrack(int trackNum) override;
  void ConfigureBehavior() override;
  void PostLoad() override;
  bool IsReady() const override;
  void Start() override;
  void Poll(float ms, const SongPos& pos) override;
  void PollTrack() override;
  void Restart() override;
  void Jump(float ms, bool jumpMatcher) override;
  float GetSongMs() const override;
  const SongPos& GetSongPos() const;
  void SetPaused(bool paused) override;
  void SetMusicSpeed(float speed) override;
  void HookupTrack() override;
  void UnHookTrack() override { mTrack = nullptr; }
  void LocalSetEnabledState(EnabledState state, int tick, int userNum) override;

  // Input

  void SetAutoplay(bool autoplay) override;
  bool IsAutoplay() const override;
  /// Does nothing for a player who is out.
  void EnableController() override { SetControllerDisabled(false); }
  void DisableController() override { SetControllerDisabled(true); }
  /// Makes a new controller if the pad or the lefty option has changed.
  void ResetController(bool disabled) override;
  void LetGo() override;
  /// Null while the user's pad is of a kind that plays no gems.
  BeatMatchController* GetController() const { return mController.get(); }
  void EnableSwings(bool enable) override;
  void SetSyncOffset(float ms) override;
  void UpdateLeftyFlip() override;
  /// Lets the drummer of the drum trainer play freely until the song reaches `tick`.
  void SetFreestyleEnd(std::optional<int> tick) { mFreestyleEndTick = tick; }

  // Results

  bool IsGem(int gem) const { return gem >= 0 && gem < NumGems(); }
  const GameGem& GemAt(int gem) const;
  bool WasHit(int gem) const { return StateOf(gem).hit; }
  bool IsGemIgnored(int gem) const { return StateOf(gem).ignored; }
  /// Whether it was hit, or skipped by a fill.
  bool HasDealtWithGem(int gem) const { return StateOf(gem).hit || StateOf(gem).ignored; }
  /// Whether it has no result of any kind yet.
  bool IsGemOpen(int gem) const { return StateOf(gem).IsOpen(); }
  /// Hides the gem, and lets it go by at no cost.
  void IgnoreGem(int gem) { mGemStates[gem].ignored = true; }
  /// Makes every gem unplayed, and watches from `ms` on.
  void ResetGemStates(float ms);
  /// Of the gems so far.
  float GetNotesHitFraction() const override;
  int GetNumStars() const override;
  int GetBaseMaxPoints() const override;
  int GetBaseMaxStreakPoints() const override;
  int GetBaseBonusPoints() const override;
  void SetTargetGhostScore(float target) override;
  PlayerState GetPlayerState() const;
  bool SoloActive() const { return mSolo.IsActive(); }
  /// For the best solo, and for one that was played on the solo buttons alone.
  void RecordSolo(int percent, bool soloButtonsOnly);

  // Fills and the coda

  void EnableFills(float msFromNow) override;
  void DisableFills() override;
  void EnableDrumFills(bool enable) override;
  bool FillsEnabled(int tick) const override;
  bool AreFillsForced() const override { return mFill.forced; }
  bool InFill() const override { return mFill.filling; }
  bool InFreestyleSection() const override { return InFillNow(); }
  void EnterCoda() override;
  void ResetCodaPoints() override { mCoda.Set(0); }
  void AddCodaPoints() override;
  int GetCodaPoints() const override { return mCoda.Get(); }
  int CodaScore() const override { return mCoda.Get(); }
  bool GetCodaFreestyleExtents(Extent& extent) const override;

  // Sound

  /// Lights `lane` and plays a drum sample.
  void PlayDrum(int drumSlot, int lane, float db, int velocityBucket);
  void OverrideDrumSamples(DataArray* samples);
  void ResetDrumSamples();
  /// For practice at another speed: at any ratio but 1 only this player's part is heard.
  void SetPitchShiftRatio(float ratio);

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  /// Results only accumulate. A gem with none is still to come.
  struct GemState {
    bool IsOpen() const { return !hit && !missed && !passed && !ignored; }

    bool hit = false;
    bool missed = false;
    bool passed = false;
    bool ignored = false;  ///< A fill took its place.
  };
  struct Settings {
    Settings();

    float whammyRate = 0;   ///< Energy for a beat.
    float whammySpeed = 0;  ///< Bar travel per ms that counts as moving.
    float whammyTimeoutMs = 0;
    int crashFillHits = 0;  ///< A fill needs more than this to deploy energy.
  };
  struct Whammy {
    static constexpr float kLongAgo = -10000;

    bool enabled = true;  ///< Whether it may earn energy.
    bool active = false;
    float value = 0;
    float valueMs = 0;
    float movedMs = kLongAgo;
    float sentValue = 0;
  };
  struct Fill {
    bool filling = false;
    bool forced = false;
    int lastSwingTick = -1;
    int hits = -1;
  };

  static bool InDrumTrainer();
  bool IsDrums() const { return GetTrackType() == kTrackDrum; }
  int NumGems() const { return static_cast<int>(mGemStates.size()); }
  GemState StateOf(int gem) const { return IsGem(gem) ? mGemStates[gem] : GemState{}; }
  int CurrentTick() const;
  MasterAudio& Audio() const;
  const FillInfo& Fills() const;
  /// Null until the track is hooked up.
  GemTrackDir* TrackScene() const;
  void SetControllerDisabled(bool disabled);
  void ResetPassage(int tick);

  // What the matcher reports
  void SeeGem(int track, float ms, int gem) override;
  void Swing(int track, int slot, float ms, bool down, bool shifted) override;
  using Player::Hit;
  void Hit(int track, float ms, int gem, bool hopo, bool tapped) override;
  void Miss(int track, int slot, float ms, int gem) override;
  void Pass(int track, float ms, int gem, bool currentTrack) override;
  void Ignore(int track, float ms, int gem, int player) override;
  void ReleaseGem(int track, float ms, int gem, float remainingMs) override;
  void SwingAtHopo(int track, float ms, int gem) override;
  void Hopo(int track, float ms, int gem) override;
  void FretButtonDown(int slot, float) override { SetFret(slot, true); }
  void FretButtonUp(int slot, float) override { SetFret(slot, false); }
  void MercurySwitch(bool on, float ms) override;
  void FilteredWhammyBar(float value) override;
  void FillSwing(int track, int fillHits, int slot, int tick, bool onGem, bool complete) override;
  void FillReset() override;
  void FillComplete(int fillHits, int tick) override;

  // Gems
  void ScoreHit(float ms, int gem, bool tapped);
  /// Whether the swing is one of those that cost nothing.
  bool IsPastLastGem() const;
  bool HandleSpecialMissScenarios(int slot, int tick);
  bool CanFreestyle(int tick) const;
  void PlayPad(int slot);
  /// For a swing or a gem at `tick`, which may be judged much later.
  void Penalize(int tick, int gem);
  void FailCommonPhrase(int tick, int gem);
  bool IsEdgeOfMissedPhrase(int gem) const;
  void UpdateCrowdMeter(float result, int gem);
  float CrowdWeight(float result, int gem);
  float DrumSlotWeight(const GameGem& gem);
  void SetFret(int slot, bool down);
  bool IsGemInFill(int gem) const;
  /// Exports `message` to the drum trainer, unless the gem is part of a fill.
  void TellTrainer(Symbol message, int gem, int slot);

  // Sustains
  void CheckHeldNote(float ms);
  void FinishHeldNote();
  bool CanEarnWhammyEnergy() const;
  void UpdateWhammyActive(float value);
  void SendWhammyBar(float value);

  // Fills and the coda
  bool InFillNow() const;
  void FillInProgress(int fillHits, int slot);
  void SetFilling(bool filling, int tick);
  void IgnoreGemsUntil(int tick);
  void TrainerFillSwing(int slot, bool onGem, bool complete);
  void ShowFillHit(int slot);
  void LocalShowFillHit(int slot, int velocityBucket, bool inCoda);
  void ForceFill(bool force);
  void ScoreCodaSwing(int slot);
  /// Whether the coda has begun, and what is judged lies in it.
  bool InCodaAt(int tick) const;
  bool IsCodaMiss(int tick) const;
  bool AllCodaGemsHit() const;

  // Effects
  void CreateGuitarFx(DataArray* songAudio);
  void AttachSends();
  void PollGuitarFx();
  /// Follows the guitar's switch, whenever that has moved.
  void SetGuitarFx();
  /// For a guitar without a switch: the next effect, or the last.
  void StepGuitarFx(int step);
  void ChooseGuitarFx(int effect);
  void LocalSetGuitarFx(int effect);
  FxSend* GetPitchShift();

  // Scripts and other consoles
  DataNode HandleRemote(DataArray* msg);
  void OnRemoteResult(bool hit, int streak, int score, float crowd);
  void OnRemoteFillHit(int slot, int fillHits, bool inCoda);
  void OnRemoteCodaHit(int points, int slot);
  void OnRemoteHitLastCodaGem(int points);
  void OnGameOver();
  void OnRefreshTrackButtons();
  /// Of the gems that `counts` accepts; 0 when there are none.
  template <class Predicate>
  float PercentHitOf(Predicate counts) const;
  int OnGetPercentHit() const;
  int OnGetPercentHitSlots(int slots) const;
  float OnGetPercentHitGemsPractice(int player, float startMs, float endMs) const;

  const Settings mSettings;
  BeatMaster* mConductor = nullptr;
  std::unique_ptr<BeatMatcher> mMatcher;
  std::unique_ptr<BeatMatchController> mController;  ///< Reports to the matcher, so dies first.
  Symbol mControllerType;
  bool mLefty = false;
  GemTrack* mTrack = nullptr;

  std::vector<GemState> mGemStates;
  float mLastHitMs = 0;  ///< Or release.
  float mGhostPointsPerGem = 0;
  Symbol mDrumWeightRow;

  std::optional<HeldNote> mHeldNote;
  Whammy mWhammy;
  bool mMercurySwitchEnabled = true;
  bool mJustUnpaused = false;
  std::optional<int> mFreestyleEndTick;
  Fill mFill;
  CodaPoints mCoda;
  Solo mSolo{*this};
  Finale mFinale{*this};

  std::unique_ptr<GuitarFx> mGuitarFx;
  int mEffect = 0;
  int mEffectsSwitch = -1;  ///< The position that it was last seen in.
  std::unique_ptr<FxSend> mPitchShift;
};
