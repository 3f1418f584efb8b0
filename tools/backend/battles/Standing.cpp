#include "backend/battles/Standing.h"

#include <algorithm>

namespace Dideze {

namespace {

/// Above this rank, a band's goal has a name.
constexpr uint32_t kFamousRanks = 100;

/// A name as one field of a coded text.
std::string Field(const String& name) {
  std::string field = name.Str();
  std::ranges::replace(field, '|', '/');
  return field;
}

}  // namespace

Standing::Standing(const Battle& battle, const QKGuid& band, const std::set<uint32_t>& friends)
    : mBattle(battle), mRank(battle.RankOf(band)) {
  for (uint32_t rank = 1; rank <= battle.NumRanked(); ++rank) {
    if (rank != mRank && friends.contains(battle.At(rank).owner)) mFriendsRanks.push_back(rank);
  }
}

std::vector<uint32_t> Standing::FriendsAhead() const {
  return {mFriendsRanks.begin(), std::ranges::lower_bound(mFriendsRanks, mRank)};
}

String Standing::Carrot() const {
  if (mRank <= 1) return mRank == 1 ? "d" : "e";
  const std::vector<uint32_t> friends = FriendsAhead();
  const uint32_t rank = friends.empty() ? mRank - 1 : friends.back();
  const Battle::Entry& goal = mBattle.At(rank);
  if (!friends.empty()) return String::Formatted("a|%u|%s", goal.score, Field(goal.name).c_str());
  if (rank > kFamousRanks) return String::Formatted("b|%u", goal.score);
  return String::Formatted("c|%u|%s|%u", goal.score, Field(goal.name).c_str(), rank);
}

qList<QKDaziBattleRow> Standing::FriendsRows() const {
  std::set<uint32_t> ranks(mFriendsRanks.begin(), mFriendsRanks.end());
  if (mRank != 0 && !ranks.empty()) ranks.insert(mRank);
  qList<QKDaziBattleRow> rows;
  for (const uint32_t rank : ranks) rows.push_back(mBattle.RowAt(rank));
  return rows;
}

std::optional<QKDaziNewsItem> Standing::News(Time told) const {
  const String text = NewsText(told);
  if (text.IsEmpty()) return std::nullopt;
  return QKDaziNewsItem{text, mBattle.Listing().coverArt};
}

String Standing::NewsText(Time told) const {
  const std::string title = Field(mBattle.Listing().displayName);
  if (mRank == 0) {
    return mBattle.IsOpen() ? String::Formatted("d|%s|%zu", title.c_str(), mFriendsRanks.size())
                            : "";
  }
  const std::vector<uint32_t> friends = FriendsAhead();
  const size_t rankAmongFriends = friends.size() + 1;
  if (!mBattle.IsOpen()) {
    if (mBattle.ClosingTime() <= told) return "";
    return String::Formatted("a|%s|%u|%zu", title.c_str(), mRank, rankAmongFriends);
  }

  const Time since = std::max(told, mBattle.At(mRank).recorded);
  uint32_t numBands = 0;
  uint32_t numFriends = 0;
  for (uint32_t rank = 1; rank < mRank; ++rank) {
    if (mBattle.At(rank).recorded <= since) continue;
    ++numBands;
    numFriends += std::ranges::binary_search(friends, rank);
  }
  const uint32_t left = mBattle.SecondsLeft();
  if (numFriends > 0)
    return String::Formatted("b|%s|%u|%zu|%u", title.c_str(), numFriends, rankAmongFriends, left);
  return numBands > 0 ? String::Formatted("c|%s|%u|%u|%u", title.c_str(), numBands, mRank, left)
                      : "";
}

}  // namespace Dideze
