#pragma once

#include "game/menus/leaderboards/Leaderboard.h"

/// The landmarks of the live board: the champion, and then the friends.
class ChampShortcutProvider : public LandmarkProvider {
 public:
  ChampShortcutProvider(const LeaderboardData& friends, const LeaderboardData& champion)
      : mFriends(friends), mChampion(champion) {}

  int NumData() const override { return mChampion.NumRows() + mFriends.NumRows(); }
  String Text(int, int index, Symbol) const override {
    return Leaderboard::GetTextFromRow(GetRow(index), "name");
  }

  /// Null when there is no such landmark.
  const Leaderboard::Row* GetRow(int index) const;
  /// The last landmark at or above that rank.
  int GetRowIxFromRank(int rank) const;

 private:
  const LeaderboardData& mFriends;
  const LeaderboardData& mChampion;
};

/// Everybody's board, which asks the online service for one page at a time.
class LeaderboardLive : public Leaderboard {
 public:
  /// The first two data sets are of one kind. That of the friends must outlive the board.
  LeaderboardLive(std::unique_ptr<LeaderboardData> page, std::unique_ptr<LeaderboardData> champion,
                  const LeaderboardData& friends, const EntityID& entry);

  int NumData() const override { return mDisplayedRows; }
  bool EnumComplete() override;
  void CancelEnumerate() override;

 private:
  void RequestNewPage(bool forward) override;
  const Row* Champion() const override { return mChampion->GetRowFromIndex(0); }
  ListProviderObject* GetShortcutProvider() override { return &mLandmarks; }
  int IxCurrentLandmark(int listRow) const override;
  void EnumerateLandmark(int index) override;
  void OnNextLandmark(int listRow) override;

  void PollChampion();
  void RequestFromRank(int rank);
  void RequestAroundEntry();

  std::unique_ptr<LeaderboardData> mChampion;
  ChampShortcutProvider mLandmarks;
};
