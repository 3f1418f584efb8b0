#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/math/SongPos.h"
#include "engine/obj/Object.h"
#include "engine/system/Timer.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/scoring/CrowdRating.h"
#include "game/play/session/GameResult.h"
#include "game/play/session/TugOfWar.h"

class BeatMaster;
class Duvi;
class Fader;
class MasterAudio;
class Performer;
class Player;
class SongDB;

/// The song being played: it owns the song database, the conductor and the bands, drives the song
/// clock, and pauses, jumps and restarts. The game panel owns it; scripts know it as "beatmatch".
class Game : public Vtn::Object, public SongInPlay {
 public:
  OBJ_CLASS_NAME("Game")
  /// Starts loading the meta performer's song for those who take part.
  Game();
  ~Game() override;

  /// Takes the load a step further. It is also over when it has failed.
  bool IsLoaded();
  bool IsReady();
  /// Whether the chart or the audio could not be loaded, so that the song cannot be played.
  bool Fail() const;
  void Poll();

  // Transport. What needs the audio to be ready is finished by a later poll.

  /// Puts the clocks back to 0.
  void Reset();
  void StartIntro();
  void Start() { Await(kWaitStart); }
  void Restart(bool resetConductor);
  void Jump(float ms, bool seekConductor);
  void ResetAudio();
  bool IsWaiting() const;
  /// Whether such steps block instead, as the drum trainer needs.
  bool UseSyncedWait() const;
  /// Where a practice game begins after a restart.
  void SetStartTime(float ms) { mStartMs = ms; }

  bool IsPaused() const { return mPaused; }
  void SetPaused(bool paused, bool affectAudio);
  /// Also holds the sound effects.
  void SetGamePaused(bool paused, bool affectAudio);
  void SetTimePaused(bool paused);
  bool AllowInput() const { return !mTimePaused && !mRealtime && !mNeverAllowInput; }
  void SetNeverAllowInput(bool never) { mNeverAllowInput = never; }

  // The clock follows the song's audio, except in real time, when it follows a timer.

  float GetSongMs() const;
  const SongPos& GetSongPos() const { return mSongPos; }
  void SetRealtime(bool realtime);
  /// Starts the clock at `seconds`, which are negative for a count-in.
  void SetIntroRealTime(float seconds);
  float GetMusicSpeed() const { return mMusicSpeed; }
  /// How far the song is ahead of a press on that pad, in ms of the song.
  float GetSyncOffset(int padNum) const;
  void SetMusicSpeed(float speed);
  /// Empty for a song without sections.
  Symbol GetSectionAtMs(float ms) const;

  // Sound

  BeatMaster* GetBeatMaster() const { return mConductor.get(); }
  MasterAudio* GetAudio() const;
  void SetMusicVolume(float db);
  void SetBackgroundVolume(float db);
  void SetForegroundVolume(float db);
  void SetVocalCueVolume(float db);
  void ApplyOptions() override;
  void SetStereo(bool stereo);
  void AddMusicFader(Fader* fader);

  // Bands and players. A number or index that has none gives null.

  int NumBands() const { return static_cast<int>(mBands.size()); }
  Duvi* GetDuvi(int index) const;
  int DuviOfPlayer(int userNum) const;
  Player* GetPlayer(int userNum) const;
  Vtn::Object* PlayerObject(const DuviUser& user) const override;
  bool IsActivePlayer(int userNum) const { return GetPlayer(userNum) != nullptr; }
  /// In the order of user numbers.
  const std::vector<Player*>& GetActivePlayers() const { return mActivePlayers; }
  int NumActivePlayers() const { return static_cast<int>(mActivePlayers.size()); }
  Player* GetActivePlayer(int index) const;
  /// The user's index among the active players, or -1.
  int GetActivePlayerID(int userNum) const;
  int NumLocalPlayers() const { return static_cast<int>(mLocalPlayers.size()); }
  Player* GetLocalPlayer(int index) const;
  Player* GetPlayerFromTrack(int track) const;
  Performer* GetMainPerformer() const;
  ExcitementLevel GetCrowdExcitement() const;

  // Results

  /// The points are normalised already. `row` counts the player's bonuses. In a tug of war the
  /// sides' bonuses of a row cancel.
  void AddBonusPoints(int userNum, float points, int row);
  int GetMaxDelta() const { return mTugOfWar.MaxDelta(); }
  int GetTieWindow() const { return mTieWindow; }
  /// Whether the scoreboard has to show a battle's score afresh.
  bool GetDaziReset() const { return mDaziReset; }
  void SetDaziReset(bool reset) { mDaziReset = reset; }
  void SavePersistentGameData(PersistentGameData& data) const override;
  GameResult GetResult(bool won) const;
  /// Won, lost or tied, in a game of two bands.
  GameResult GetResultForPlayer(int userNum) const;
  int LeadingPlayer() const override;
  /// Forgets who came into the song failed.
  void ClearState();

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  enum LoadState : int { kLoadingChart, kLoadingAudio, kLoaded };
  enum Wait : int { kWaitNone, kWaitStart, kWaitJump, kWaitRestart, kWaitCatchUp };

  /// A place in the song that scripts scrub to, and that play goes on from.
  struct Shuttle {
    float positionMs = 0;
    bool active = false;
  };

  void SetUpAudio();
  void CreateBands();
  void PopulatePlayerLists();
  void ReadContestRules();
  void LoadSong();
  void PostLoad();
  void SetUpCodaEnd();
  void SetUpGhostScores();
  void PrintBasePoints() const;

  void LetGo() const;
  void Await(Wait wait);
  void WaitUntilReady() const;
  /// Returns whether the frame may go on.
  bool HandleWait();
  void FinishWait(Wait wait);
  void KeepUp();
  /// Where the song is on the machines that play it together.
  float GetSharedMs() const;
  void PostWaitStart();
  void PostWaitJump();
  void PostWaitRestart();
  void RecordSongStart() const;
  /// Sets the task manager's song clock, and returns it in ms.
  float AdvanceClock();
  /// Makes the real-time clock go on from where the song clock stands.
  void SetTimeOffset();
  /// By which the picture is ahead of the audio, in ms of the song.
  float GetPictureLeadMs() const;
  void UpdateScreenDimming() const;

  bool IsTugOfWar() const;
  void LoadPersistentGameData(const PersistentGameData& data);
  void OnSetShuttle(bool active);

  std::unique_ptr<SongDB> mSongDB;
  std::unique_ptr<BeatMaster> mConductor;
  std::vector<std::unique_ptr<Duvi>> mBands;
  std::array<Player*, kMaxUsers> mAllPlayers{};
  std::vector<Player*> mActivePlayers;
  std::vector<Player*> mLocalPlayers;
  bool mHasVocalPlayer = false;

  LoadState mLoadState = kLoadingChart;
  Wait mWait = kWaitNone;
  SongPos mSongPos;
  bool mPaused = true;
  bool mTimePaused = false;
  bool mNeverAllowInput = false;
  bool mRealtime = false;
  float mRealtimeBaseMs = 0;
  Timer mRealtimeTimer;
  float mStartMs = 0;
  float mJumpMs = 0;
  int64_t mBeganMs = 0;  ///< When the song was at 0, by SystemMs.
  float mMusicSpeed = 1;
  Shuttle mShuttle;

  TugOfWar mTugOfWar;
  int mTieWindow = 0;  ///< Points.
  bool mDaziReset = false;
};

/// Null outside a song.
extern Game* TheGame;
