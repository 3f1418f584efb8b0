#pragma once

#include <optional>
#include <set>

#include "backend/battles/Battle.h"

namespace Dideze {

/// Where a band stands in a battle, among all and among the bands of its player's friends. It lasts
/// for one call, and words what it finds in the game's coded texts.
class Standing {
 public:
  /// `friends` are player ids.
  Standing(const Battle& battle, const QKGuid& band, const std::set<uint32_t>& friends);

  /// 0 for a band that has not played.
  uint32_t Rank() const { return mRank; }
  /// The band's next goal.
  String Carrot() const;
  /// The friends' bands and, if there are any, the band itself.
  qList<QKDaziBattleRow> FriendsRows() const;
  /// What has happened after `told`, if anything.
  std::optional<QKDaziNewsItem> News(Time told) const;

 private:
  String NewsText(Time told) const;
  std::vector<uint32_t> FriendsAhead() const;

  const Battle& mBattle;
  uint32_t mRank;
  std::vector<uint32_t> mFriendsRanks;  ///< The best first.
};

}  // namespace Dideze
