#pragma once

#include "game/play/scoring/Performer.h"

/// A band of a multiplayer game as one performer: its score is its players' sum, and its crowd
/// rating a mix of theirs in which the weakest weighs most. The band owns it.
class DuviPerformer : public Performer {
 public:
  OBJ_CLASS_NAME("DuviPerformer")
  explicit DuviPerformer(Duvi* band);

  void Poll(float ms, const SongPos& pos) override;
  bool IsNet() const override;
  int GetScore() const override;
  int GetGhostScore() const override;
  int GetAccumulatedScore() const override;
  int CodaScore() const override;
  /// Gives all of it to the first player.
  void ForceScore(int score) override;
  float GetTotalStars() const override;
  Symbol GetStreakType() const override { return "multi"; }
  float GetNotesHitFraction() const override;
  float WeightedCrowdLevel() const;

 private:
  StarBasis GetStarBasis() const override;
  void SetCrowdMeter();

  DataArray* mCrowdWeights = nullptr;
};
