#pragma once

#include <array>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/system/data/DataArray.h"

class DuviUser;

/// What stars are measured against: who plays, and what they could score without multipliers.
struct StarBasis {
  int instruments = 0;  ///< A bit for each TrackType.
  int basePoints = 0;
  int bonusPoints = 0;
};

struct SoloAward {
  int pointsPerGem = 0;
  Symbol name;  ///< Empty below the lowest award.
};

/// The rules of the configuration's "scoring". It holds nothing of the song being played. The game
/// panel owns it.
class Scoring {
 public:
  struct StreakItem {
    int minStreak = 0;
    float value = 0;
  };
  struct StreakList {
    Symbol name;
    std::vector<StreakItem> items;  ///< Ascending.
  };

  Scoring();
  Scoring(const Scoring&) = delete;
  ~Scoring();

  int GetHeadPoints(TrackType type) const { return mPointsInfo[type].head; }
  int GetTailPoints(TrackType type, int durationTicks) const;

  /// The ladder of that name, else "default".
  const StreakList* GetStreakMultList(Symbol type) const;
  int GetStreakMult(int streak, Symbol type) const;
  /// The way from the present step of the ladder to the next, 0 to 1.
  float GetPartialStreakFraction(int streak, Symbol type) const;
  int GetNotesPerMultiplier(Symbol type) const;

  /// `user` may be null.
  DataArray* GetCrowdConfig(Difficulty difficulty, const DuviUser* user) const;
  // What a gem's weight with the crowd is multiplied by.
  float GetSoloGemReward() const;
  float GetSoloGemPenalty() const;
  float GetUnisonReward() const { return mUnisonReward; }
  float GetUnisonPenalty() const { return mUnisonPenalty; }

  /// The row of star thresholds for a set of instruments, or null.
  const DataArray* GetMultiplierThresholds(int instruments) const;
  /// At least 1, unless there is nothing to score.
  int GetNumStars(int score, const StarBasis& basis) const;
  /// With `useDifficulty`, stars that the band's difficulty does not allow are out of reach.
  float GetNumStarsFloat(int score, const StarBasis& basis, bool useDifficulty) const;
  /// Leaves the bonus points out.
  int GetScoreForStars(int stars, const StarBasis& basis) const;
  Symbol GetStarRating(int stars) const;

  SoloAward GetSoloAward(int percent, Symbol part) const;

 private:
  struct PointsInfo {
    int head = 0;
    int tail = 0;  ///< For a beat of sustain.
  };

  DataArray* mConfig = nullptr;
  std::array<PointsInfo, kTrackNone + 1> mPointsInfo;  ///< No part earns no points.
  std::vector<StreakList> mStreakMultLists;
  float mUnisonReward = 0;
  float mUnisonPenalty = 0;
};

extern Scoring* TheScoring;
