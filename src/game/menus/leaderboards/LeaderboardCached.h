#pragma once

#include "game/menus/leaderboards/Leaderboard.h"

/// The landmarks of a cached board: every row.
class ShortcutProviderWrapper : public LandmarkProvider {
 public:
  explicit ShortcutProviderWrapper(const LeaderboardData& data) : mData(data) {}

  int NumData() const override { return mData.NumRows(); }
  String Text(int, int index, Symbol slot) const override {
    return Leaderboard::GetTextFromRow(mData.GetRowFromIndex(index), slot);
  }

 private:
  const LeaderboardData& mData;
};

/// A board that gets all its rows at once, and pages through them.
class LeaderboardCached : public Leaderboard {
 public:
  int NumData() const override;
  bool EnumComplete() override;

 protected:
  using Leaderboard::Leaderboard;

 private:
  virtual void SpecializedEnumerate() = 0;

  void RequestNewPage(bool forward) override;
  const Row* Champion() const override { return mData->GetRowFromIndex(0); }
  ListProviderObject* GetShortcutProvider() override { return &mLandmarks; }
  int IxCurrentLandmark(int listRow) const override;
  void EnumerateLandmark(int index) override;
  void OnNextLandmark(int listRow) override;

  ShortcutProviderWrapper mLandmarks{*mData};
};

class LeaderboardFriends : public LeaderboardCached {
 public:
  LeaderboardFriends(std::unique_ptr<LeaderboardData> data, const EntityID& entry)
      : LeaderboardCached(std::move(data), entry, "leaderboard_no_ranked_friends") {}

 private:
  void SpecializedEnumerate() override;
};

/// The board of this machine's profiles, which needs no service.
class LeaderboardLocal : public LeaderboardCached {
 public:
  LeaderboardLocal(std::unique_ptr<LeaderboardData> data, const EntityID& entry)
      : LeaderboardCached(std::move(data), entry, "leaderboards_no_local_bands") {}

 private:
  void SpecializedEnumerate() override { mData->EnumerateLocal(); }
};
