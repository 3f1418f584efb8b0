#pragma once

#include "engine/math/SongPos.h"
#include "engine/obj/Object.h"
#include "game/band/setup/Scoring.h"
#include "game/play/scoring/CrowdRating.h"
#include "game/play/scoring/Stats.h"

class Duvi;
class DuviUser;

/// Whatever is scored in a song: a player, or a band as a whole. It holds the score, statistics and
/// crowd rating, notices the end of the song, and wins or loses it. Its band owns it.
class Performer : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Performer")
  /// `user` is null for one that is not a person.
  Performer(const DuviUser* user, Duvi* band);

  virtual void Poll(float ms, const SongPos& pos);
  virtual void Restart();
  /// Whether it mirrors a performer of another console.
  virtual bool IsNet() const { return false; }
  Duvi* GetDuvi() const { return mDuvi; }

  // Score

  virtual int GetScore() const { return static_cast<int>(mScore + kScoreSlack); }
  /// With the earlier songs of the set.
  virtual int GetAccumulatedScore() const { return GetScore(); }
  /// Where a score to beat would stand by now.
  virtual int GetGhostScore() const = 0;
  virtual int CodaScore() const { return 0; }
  virtual int GetMultiplier(bool withIndividual) const;
  /// Negative points add nothing. `normalize` evens out the sides of a head-to-head game.
  virtual void AddPoints(float points, bool useMultiplier, bool withIndividual, bool normalize);
  virtual void ForceScore(int score) { mScore = score; }

  // Stars

  virtual int GetNumStars() const { return TheScoring->GetNumStars(GetScore(), GetStarBasis()); }
  float GetNumStarsFloat(bool useDifficulty) const;
  /// With the earlier songs of the set.
  virtual float GetTotalStars() const { return GetNumStarsFloat(false); }
  Symbol GetStarRating() const { return TheScoring->GetStarRating(GetNumStars()); }
  int GetScoreForStars(int stars) const;
  void ForceStars(int stars) { mScore = GetScoreForStars(stars); }

  // Streaks and statistics

  /// Counts a local performer's hit.
  virtual void Hit();
  void BuildStreak();
  void EndStreak();
  void SetStreak(int streak) { mStats.SetCurrentStreak(streak); }
  int GetCurrentStreak() const { return mStats.mCurrentStreak; }
  int GetLongestStreak() const { return mStats.mLongestStreak; }
  int GetTotalHits() const { return mStats.mHitCount; }
  virtual Symbol GetStreakType() const { return "default"; }
  float GetPartialStreakFraction() const;
  int GetNotesPerStreak() const;
  virtual float GetNotesHitFraction() const = 0;
  const Stats& GetStats() const { return mStats; }
  void FinalizeStats();

  // The crowd

  CrowdRating& Crowd() { return mCrowd; }
  const CrowdRating& Crowd() const { return mCrowd; }
  float GetCrowdRating() const { return mCrowd.GetValue(); }
  float GetCrowdWarningLevel() const { return mCrowd.GetValue(); }
  float GetRawCrowdRating() const { return mCrowd.GetRawValue(); }
  bool IsInCrowdWarning() const;
  float GetCrowdBoost() const;
  void SetCrowdMeterActive(bool active) { mCrowd.SetActive(active); }

  // Progress

  /// The song time and position of the last poll.
  float PollMs() const { return mPollMs; }
  const SongPos& PollPos() const { return mSongPos; }
  float GetFractionComplete() const;
  /// 100 only for a song played to its end.
  int GetPercentComplete() const;
  bool HasLost() const { return mLost; }
  bool HasReachedEnd() const { return mReachedEnd; }
  /// Whether the end is known to have been reached, here or on the performer's own console.
  bool HasFinishedSong() const { return mFinishedSong; }
  /// Whether this performer has ended the game.
  bool IsGameOver() const { return mGameOver; }
  /// Finishes the song; with `stars` above 0, wins it at once with that many.
  void WinGame(int stars);
  /// Returns whether the rules let the game be lost.
  bool LoseGame();
  void SetLost() { mLost = mGameOver = true; }

  // What another console says of its own performer. A local performer ignores all of it.

  void UpdateScore(int score);
  /// How many notes it has hit, and their share of those so far.
  void SetRemoteHits(int hits, float fraction);
  void SetRemoteStreak(int streak);
  virtual void RemoteUpdateCrowd(float raw);
  /// Takes the fields that SendRemoteStats sends.
  void SetStats(const Stats& stats, int score);
  void SendRemoteStats(int playerNum) const;

  DataNode Handle(DataArray* msg, bool warn) override;

 protected:
  virtual StarBasis GetStarBasis() const = 0;
  Stats& EditStats() { return mStats; }
  /// While off, changes of score, streak and crowd are not sent one by one, because one message is
  /// about to carry them all.
  void SetSendsUpdates(bool sends) { mSendsUpdates = sends; }
  bool SendsUpdates() const { return mSendsUpdates; }
  void SendStreak();

 private:
  /// The shares of a duel between uneven parts are whole and half points, which rounding may miss.
  static constexpr double kScoreSlack = 0.25;

  void PollSongEnd(float ms);
  /// Whether the song clock has stopped short of the end because the audio ran out.
  bool HasAudioRunOut(float ms);
  void CheckGameWon();
  void TrulyWinGame();

  CrowdRating mCrowd;
  Stats mStats;
  Duvi* mDuvi = nullptr;
  bool mLost = false;
  bool mReachedEnd = false;
  bool mFinishedSong = false;
  bool mGameOver = false;
  bool mSendsUpdates = true;
  double mScore = 0;
  SongPos mSongPos;
  float mPollMs = 0;
  float mProgressMs = 0;  ///< Stops when the performer loses.
  float mLastPollMs = 0;
  float mStallStart = 0;  ///< UI seconds at which the song clock stopped; 0 until it does.
};
