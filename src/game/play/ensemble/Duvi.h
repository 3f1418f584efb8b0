#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/math/SongPos.h"
#include "engine/obj/Object.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/ensemble/CommonPhraseCapturer.h"

class BeatMaster;
class DuviPerformer;
class Performer;
class Player;

/// A band in a song: it owns its players, turns their deployed energy into a multiplier, and judges
/// the coda. The game has one band of all participants, or one for each side of a head-to-head
/// game. Scripts know it as "duvi_" and a user number.
class Duvi : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("Duvi")
  /// With `oneUser`, the band is that user alone.
  Duvi(bool oneUser, int userNum, BeatMaster* conductor);
  ~Duvi() override;

  void Poll(float ms, const SongPos& pos);
  void Restart();

  /// The band as one performer; null in a game of one player.
  DuviPerformer* GetDuvi() const { return mPerformer.get(); }
  /// That, or else the only player.
  Performer* MainPerformer() const;
  /// A NullPlayer for a user who is not in this band.
  Player* GetPlayer(int userNum) const { return mPlayers[userNum].get(); }
  const std::vector<Player*>& GetActivePlayers() const { return mActivePlayers; }
  int NumActivePlayers() const { return static_cast<int>(mActivePlayers.size()); }
  /// Null outside the list.
  Player* GetActivePlayer(int index) const;
  /// A bit for each TrackType that is played.
  int GetInstrumentBitfield() const;
  CommonPhraseCapturer& GetCommonPhraseCapturer() { return mPhraseCapturer; }
  void SetCrowdMeterActive(bool active);
  void ForceStars(int stars);

  // What the earlier songs of the set came to

  int GetAccumulatedScore() const { return mAccumulatedScore; }
  void SetAccumulatedScore(int score) { mAccumulatedScore = score; }
  float GetTotalStars() const { return mTotalStars; }
  void SetTotalStars(float stars) { mTotalStars = stars; }
  /// This song's streaks count too.
  int GetLongestStreak() const;
  void SetLongestStreak(int streak) { mLongestStreak = streak; }

  // Band energy

  bool AnyoneSaveable() const;
  /// Has the user save all who can be saved, and returns how many.
  int DeployDuviEnergy(int userNum);
  void UpdateBonusLevel(float ms);
  int EnergyMultiplier() const { return mEnergyMultiplier; }
  /// For a note of that time, which may be judged only once the energy has run out.
  int EnergyMultiplierAt(float ms) const;
  int EnergyCrowdBoost() const;
  int MaxMultiplier() const { return mMaxMultiplier; }

  // The coda, which all must finish for any to score. The "Local" forms tell no other console.

  void DealWithCodaGem(int userNum, bool hit, bool last);
  void BlowCoda(int userNum);
  void LocalBlowCoda(int userNum);
  void FinishedCoda(int userNum);
  void LocalFinishedCoda(int userNum);
  /// Whether the coda is still open and its last gem has come.
  bool IsEndOfCoda(int tick) const;
  bool HasFinishedCoda(int userNum) const;
  bool HasBlownCoda(int userNum) const { return mCoda.blown[userNum]; }
  bool HasResolvedCoda(int userNum) const {
    return HasFinishedCoda(userNum) || HasBlownCoda(userNum);
  }
  bool EveryoneFinishedCoda() const;
  bool IsCodaBlown() const;

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  struct Coda {
    std::array<bool, kMaxUsers> finished{};
    std::array<bool, kMaxUsers> blown{};
    bool done = false;
  };

  struct MultiplierFall {
    float ms;
    int from;
  };

  std::unique_ptr<Player> NewPlayer(BeatMaster* conductor, DuviUser* user);
  void AddPlayer(BeatMaster* conductor, DuviUser* user);
  /// The entry of "bonuses" for as many players as are deploying.
  int Bonus(Symbol key) const;
  void PollCoda(int tick);
  void WinCoda();

  CommonPhraseCapturer mPhraseCapturer;
  std::unique_ptr<DuviPerformer> mPerformer;
  std::array<std::unique_ptr<Player>, kMaxUsers> mPlayers;
  std::vector<Player*> mActivePlayers;
  int mAccumulatedScore = 0;
  float mTotalStars = 0;
  int mLongestStreak = 0;
  Coda mCoda;
  DataArray* mBonuses = nullptr;
  int mBonusLevel = 0;  ///< How many players are deploying.
  int mEnergyMultiplier = 1;
  std::vector<MultiplierFall> mMultiplierFalls;
  int mMaxMultiplier = 1;
  float mLongestMultiplierMs = 0;
  float mBonusStartMs = 0;
};
