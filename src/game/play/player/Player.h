#pragma once

#include <optional>
#include <vector>

#include "engine/obj/MsgSource.h"
#include "game/band/setup/PersistentData.h"
#include "game/play/player/PlayerBehavior.h"
#include "game/play/scoring/Performer.h"

class CommonPhraseCapturer;
class DuviPowerMeter;
class DuviTrack;
class Track;
struct Extent;

enum EnabledState : int {
  kPlayerEnabled,
  kPlayerFailed,        ///< Dropped out; a band mate may save it.
  kPlayerBeingSaved,    ///< On its way back.
  kPlayerDisconnected,  ///< Its console has left.
};

/// The gameplay messages that code sends to other consoles. The configuration numbers the rest.
enum GameplayOpcode : int {
  kOpHit = 0,
  kOpPenalize = 1,
  kOpUpdateCrowd = 5,
  kOpFillHit = 10,
  kOpHitLastUnisonGem = 22,
  kOpFailUnisonPhrase = 23,
};

/// A member of the band in a song, the base of GemPlayer and VocalPlayer: multipliers, band energy,
/// failing and being saved, and the echo of all that to other consoles. Its band owns it; scripts
/// know it as "player" and its user number.
class Player : public Performer, public MsgSource {
 public:
  OBJ_CLASS_NAME("Player")
  /// Only a NullPlayer has no user.
  Player(DuviUser* user, Duvi* band, int trackNum);

  DuviUser* GetUser() const { return mUser; }
  /// -1 without a user.
  int UserNum() const;
  int GetSlot() const;
  TrackType GetTrackType() const { return mTrackType; }
  /// The track of the chart.
  int GetTrackNum() const { return mTrackNum; }
  const PlayerBehavior& Behavior() const { return mBehavior; }
  bool IsNet() const override { return mIsNet; }
  /// Whether it plays on another console, or did until that one left.
  bool IsCopy() const { return mIsCopy; }
  virtual bool IsActive() const { return true; }
  // The player's displays; null while it has none.
  Track* GetTrack() const;
  DuviTrack* GetDuviTrack() const;
  virtual void PopupHelp(Symbol topic, bool show);

  // Loading and transport

  virtual void SetTrack(int trackNum) { mTrackNum = trackNum; }
  virtual void ConfigureBehavior() {}
  virtual void PostLoad() {}
  virtual bool IsReady() const = 0;
  virtual void StartIntro() {}
  virtual void Start() = 0;
  void Poll(float ms, const SongPos& pos) override;
  virtual void PollTrack() = 0;
  virtual void PollAudio() {}
  void Restart() override;
  virtual void Jump(float ms, bool jumpMatcher) = 0;
  virtual float GetSongMs() const = 0;
  virtual void SetPaused(bool paused) = 0;
  /// False in the last moments of the song.
  bool CanPause() const;
  virtual void SetRealtime(bool) {}
  virtual void SetMusicSpeed(float speed) = 0;
  virtual void HookupTrack() = 0;
  virtual void UnHookTrack() = 0;
  virtual void SavePersistentData(PersistentPlayerData& data) const;
  virtual void LoadPersistentData(const PersistentPlayerData& data);

  // Input

  virtual void SetAutoplay(bool autoplay) = 0;
  virtual bool IsAutoplay() const = 0;
  virtual void EnableController() {}
  virtual void DisableController() {}
  virtual void ResetController(bool /*disabled*/) {}
  /// Takes the player's hands off the controller, and judges nothing that they held.
  virtual void LetGo() {}
  virtual void EnableSwings(bool) {}
  virtual void SetSyncOffset(float /*ms*/) {}
  virtual void UpdateLeftyFlip() {}
  virtual void UpdateVocalStyle() {}

  // Score

  void Hit() override;
  void AddPoints(float points, bool useMultiplier, bool withIndividual, bool normalize) override;
  /// No multiplier applies to these.
  void AddBonusPoints(int points);
  int GetMultiplier(bool withIndividual) const override;
  virtual int GetIndividualMultiplier() const;
  virtual int GetMaxIndividualMultipler() const { return mBehavior.maxMultiplier; }
  Symbol GetStreakType() const override { return mBehavior.streakType; }
  int GetAccumulatedScore() const override;
  float GetTotalStars() const override;
  int GetGhostScore() const override { return static_cast<int>(mGhostScore); }
  virtual void SetTargetGhostScore(float) {}
  virtual int GetBaseMaxPoints() const = 0;
  virtual int GetBaseMaxStreakPoints() const = 0;
  virtual int GetBaseBonusPoints() const = 0;
  /// Whether the player knows its base points better than the song database does.
  virtual bool NeedsToCorrectBasePoints() const { return false; }

  // Fills and the coda

  virtual void EnableFills(float msFromNow) = 0;
  virtual void DisableFills() = 0;
  virtual void EnableDrumFills(bool) {}
  virtual bool FillsEnabled(int tick) const = 0;
  virtual bool AreFillsForced() const { return false; }
  virtual bool InFill() const { return false; }
  virtual bool InTambourinePhrase() const { return false; }
  virtual bool InFreestyleSection() const { return false; }
  /// Also brings a failed player back.
  virtual void EnterCoda();
  bool InCoda() const { return mInCoda; }
  virtual void ResetCodaPoints() {}
  /// Moves the coda points into the score.
  virtual void AddCodaPoints() {}
  virtual int GetCodaPoints() const { return 0; }
  virtual bool GetCodaFreestyleExtents(Extent&) const { return false; }
  virtual bool AutoplaysCoda() const { return false; }
  virtual bool NeedsToSetCodaEnd() const { return false; }
  virtual void SetCodaEndMs(float) {}

  // Failing and being saved. `userNum` is whoever caused the change.

  EnabledState GetEnabledState() const { return mEnabledState; }
  EnabledState GetEnabledStateAt(float ms) const;
  /// Whether its console has left. The band then neither waits for it nor counts what it does.
  bool HasLeft() const { return mEnabledState == kPlayerDisconnected; }
  /// Changes a local player's state and tells the other consoles.
  void SetEnabledState(EnabledState state, int userNum);
  virtual void LocalSetEnabledState(EnabledState state, int tick, int userNum);
  /// When a player who is being saved plays again.
  float GetEnableMs() const { return mEnableMs; }
  bool Saveable() const;
  void Save(int saverNum) { SetEnabledState(kPlayerBeingSaved, saverNum); }
  using Vtn::Object::Save;
  /// To be called after every change of the crowd rating.
  void CheckCrowdFailure();
  void EnterDisconnectedState();
  /// Whether it had left before this attempt at the song.
  bool IsDisconnectedAtStart() const { return mDisconnectedAtStart; }
  /// Whether it came into this song failed from the last.
  bool IsFailedAtStart() const { return mFailedAtStart; }
  void ClearFailedAtStart() { mFailedAtStart = false; }

  // Band energy, from 0 to 1

  float GetEnergy() const { return mEnergy; }
  virtual float GetStarPower() const { return 0; }
  void AddEnergy(float amount);
  void SubtractEnergy(float amount);
  /// Changes a local player's energy, where the rules allow any, and tells the other consoles.
  void SetEnergy(float energy);
  virtual bool CanDeployStarPower() const;
  bool IsDeployingDuviEnergy() const { return mDeploying; }
  /// Each frame, before any of the band plays, since all share the multiplier.
  void PollEnergy(const SongPos& pos);
  /// Saves the band mates who have failed, or else raises the band's multiplier.
  virtual bool DeployDuviEnergyIfPossible();
  /// `ms` is when it ran out, which may be between two frames.
  void StopDeployingDuviEnergy(bool silent, float ms);
  virtual void CompleteCommonPhrase(bool unison);
  void UnisonHit();
  void UnisonMiss(int phrase);

  void SendHitLastUnisonGemMsg(int phrase, int track) const;
  void SendFailUnisonPhraseMsg(int phrase, int track) const;

  DataNode Handle(DataArray* msg, bool warn) override;

 protected:
  /// Returns how many band mates it saved.
  virtual int LocalDeployDuviEnergy();
  virtual bool ShouldDrainEnergy() const;
  /// Whether it is the other side's turn in a tug of war.
  virtual bool AwaitsTurn() const;
  StarBasis GetStarBasis() const override;

  PlayerBehavior& EditBehavior() { return mBehavior; }
  CommonPhraseCapturer& PhraseCapturer() const;
  /// Raises the band's multiplier, whatever energy there is.
  void Deploy();
  /// Puts off the return of a player who is being saved.
  void SetEnableMs(float ms) { mEnableMs = ms; }
  void LeaveCoda() { mInCoda = false; }
  void AddGhostScore(float points) { mGhostScore += points; }
  /// Tells the other consoles the score, at once if it has changed by much, and again and again
  /// because each message may be lost.
  void BroadcastScore();
  /// Sends the streak, the score and the crowd.
  void SendResultMsg(GameplayOpcode opcode);
  void SendUpdateCrowdMsg() const;
  void SendFillHitMsg(int slot, int fillHits, bool inCoda) const;

 private:
  struct Params {
    explicit Params(TrackType type);

    float saveLevel = 0;  ///< The crowd's display value for a player who comes back.
    float returnFromBrinkMs = 0;
    float crowdLossPerMs = 0;  ///< While failed, for each band mate.
    float drainPerBeat = 0;
    float spotlightPhrase = 0;  ///< Energy for a completed phrase.
    float deployThreshold = 0;
    float saveEnergy = 0;
    float disablePauseMs = 0;
  };
  struct Failure {
    int startTick = 0;
    std::optional<int> endTick;
  };

  void PollMultiplier();
  float NormalizationFactor() const;
  /// Lets a tutorial's scripts hear of what the player did.
  void TellTutorial(const Message& msg);
  void SendGameplayMsg(GameplayOpcode opcode, bool reliable, int a, int b = 0, int c = 0) const;
  void OnSendNetGameplayMsg(DataArray* msg) const;
  void OnSendNetGameplayMsgToPlayer(DataArray* msg) const;
  void OnRemoteEnabledState(EnabledState state, int tick, int userNum);
  DataNode HandleRemote(DataArray* msg);

  /// Whether the rules let anybody be saved.
  static bool CanBandSave();
  void PollEnabledState();
  void SinkCrowd();
  void OnEnabled(int tick);
  /// `isNews` unless the player came into this attempt that way.
  void OnDisabled(int tick, bool isNews);
  void OnBeingSaved(int saverNum);
  void MissPhraseInProgressAt(int tick);
  void DisablePlayer(int timesFailed, bool isNews);
  int OnRemotePlayerLeft(int userNum);

  /// Changes the energy and its display, and tells nobody else.
  void SetEnergyAutomatically(float energy);
  /// Tells a player whose track is empty why.
  void PollTurn();
  void SendEnergy();
  void OnRemoteDeploy(int saved);
  /// On having saved that many, or else on the multiplier.
  void SpendDeployment(int saved);
  /// Null while the player has none.
  DuviPowerMeter* GetEnergyMeter() const;
  void RemoteAlreadySaved();
  /// The name of a cue such as "rp_deployed_%s.cue" for this player's part.
  String CueName(std::string_view format) const;

  DuviUser* mUser = nullptr;
  TrackType mTrackType = kTrackNone;
  Params mParams;
  PlayerBehavior mBehavior;
  bool mIsNet = false;
  bool mIsCopy = false;
  String mPlayerName;
  int mTrackNum = -1;
  bool mInCoda = false;
  int mLastMultiplier = 1;  ///< As the track shows it.
  float mGhostScore = 0;
  int mBonusCount = 0;
  float mLastScoreSendMs = 0;
  int mLastScoreSent = 0;

  EnabledState mEnabledState = kPlayerEnabled;
  int mTimesFailed = 0;
  float mEnableMs = 0;
  float mDisabledMs = 0;
  std::vector<Failure> mDisabledExtents;
  bool mRemoteSavePending = false;  ///< Saved here, and its own console has yet to say so.
  bool mDisconnectedAtStart = false;
  bool mFailedAtStart = false;

  float mEnergy = 0;
  bool mDeploying = false;
  bool mPhraseBonus = true;
  int mPendingSaves = 0;  ///< Saves of the last deployment that may yet prove unneeded.
  float mLastEnergySendMs = 0;
  bool mEnergyUnsent = false;
  bool mPermanentOverdrive = false;
  bool mAwaitsTurn = false;
};

/// The side that a player's sounds come from: -1 left, 1 right.
float GetPlayerPan(int userNum);
