#include "backend/services/LeaderboardsService.h"

#include <set>

#include "backend/BackEndServer.h"
#include "backend/services/EntitiesService.h"
#include "game/online/protocols/QKLeaderboardsClient.h"

namespace Dideze {
namespace {

using SoloRows = LeaderboardsService::SoloRows;
using DuviRows = LeaderboardsService::DuviRows;

constexpr const char* kCareer = ScoresService::kCareer;
constexpr int64_t kMaxRows = 100;

uint32_t WhoIs(const QKSoloResults& row) { return row.m_uiPID; }
const QKGuid& WhoIs(const QKDuviResults& row) { return row.m_oGuid; }

/// The rows at those places, counted from 1. An answer has the largest rank first.
template <class Row>
qList<Row> Between(const std::vector<Row>& ranking, int64_t first, int64_t last) {
  first = std::max<int64_t>(first, 1);
  last = std::min<int64_t>({last, first + kMaxRows - 1, std::ssize(ranking)});
  qList<Row> rows;
  for (int64_t place = last; place >= first; --place) rows.push_back(ranking[place - 1]);
  return rows;
}

template <class Row, class Who>
qList<Row> Around(const std::vector<Row>& ranking, const Who& who, int64_t count) {
  count = std::min(count, kMaxRows);
  const auto own = std::ranges::find_if(ranking, [&](const Row& row) { return WhoIs(row) == who; });
  const int64_t above = std::min(own - ranking.begin() - count / 2, std::ssize(ranking) - count);
  const int64_t first = std::max<int64_t>(above, 0) + 1;
  return Between(ranking, first, first + count - 1);
}

}  // namespace

LeaderboardsService::LeaderboardsService(BackEndServer& server, const ScoresService& scores,
                                         const EntitiesService& entities)
    : Service(server, QKLeaderboardsClient::kProtocolID), mScores(scores), mEntities(entities) {
  using enum QKLeaderboardsClient::Method;
  using Self = LeaderboardsService;
  DeclareMethod(kGetSoloHighScoresByPlayer, &Self::GetSoloHighScoresByPlayer);
  DeclareMethod(kGetSoloHighScoresByRankRange, &Self::GetSoloHighScoresByRankRange);
  DeclareMethod(kGetSoloHighScoresByFriends, &Self::GetSoloHighScoresByFriends);
  DeclareMethod(kGetSoloCareerHighScoresByPlayer, &Self::GetSoloCareerHighScoresByPlayer);
  DeclareMethod(kGetSoloCareerHighScoresByRankRange, &Self::GetSoloCareerHighScoresByRankRange);
  DeclareMethod(kGetSoloCareerHighScoresByFriends, &Self::GetSoloCareerHighScoresByFriends);
  DeclareMethod(kGetDuviHighScoresByDuvi, &Self::GetDuviHighScoresByDuvi);
  DeclareMethod(kGetDuviHighScoresByRankRange, &Self::GetDuviHighScoresByRankRange);
  DeclareMethod(kGetDuviHighScoresByFriends, &Self::GetDuviHighScoresByFriends);
  DeclareMethod(kGetDuviCareerHighScoresByDuvi, &Self::GetDuviCareerHighScoresByDuvi);
  DeclareMethod(kGetDuviCareerHighScoresByRankRange, &Self::GetDuviCareerHighScoresByRankRange);
  DeclareMethod(kGetDuviCareerHighScoresByFriends, &Self::GetDuviCareerHighScoresByFriends);
  DeclareMethod(kGetDuviFansByDuvi, &Self::GetDuviFansByDuvi);
  DeclareMethod(kGetDuviFansByRankRange, &Self::GetDuviFansByRankRange);
  DeclareMethod(kGetDuviFansByFriends, &Self::GetDuviFansByFriends);
}

std::vector<QKSoloResults> LeaderboardsService::Rank(const ScoreBoard<uint32_t>& board) const {
  std::vector<QKSoloResults> ranking;
  for (const auto& [player, score] : board.Entries()) {
    ranking.push_back({.m_strName = mEntities.PublicName(player),
                       .m_uiPID = player,
                       .m_uiRank = static_cast<uint32_t>(ranking.size() + 1),
                       .m_uiScore = score});
  }
  return ranking;
}

std::vector<QKDuviResults> LeaderboardsService::Rank(const ScoreBoard<QKGuid>& board) const {
  std::vector<QKDuviResults> ranking;
  for (const auto& [guid, score] : board.Entries()) {
    const QKDuvi* band = mEntities.FindDuvi(guid);
    if (!band) continue;
    ranking.push_back({.m_strName = band->m_strName,
                       .m_oGuid = guid,
                       .m_uiRank = static_cast<uint32_t>(ranking.size() + 1),
                       .m_uiScore = score});
  }
  return ranking;
}

uint32_t LeaderboardsService::OwnerOf(const QKDuviResults& row) const {
  return mEntities.FindDuvi(row.m_oGuid)->m_uiOwnerPID;
}

template <class Row>
qList<Row> LeaderboardsService::Among(std::vector<Row> ranking, const Friends& friends) const {
  std::set<uint32_t> players;
  for (const QKPlatformGuid& user : friends) {
    if (const auto* account = Server().GetAccounts().FindByName(user.m_strName))
      players.insert(account->id);
  }
  std::erase_if(ranking, [&](const Row& row) { return !players.contains(OwnerOf(row)); });
  return Between(ranking, 1, kMaxRows);
}

SoloRows LeaderboardsService::GetSoloHighScoresByPlayer(uint32_t player, int8_t role,
                                                        const String& song, int16_t count,
                                                        int16_t) {
  return Around(Rank(mScores.Players(role, song)), player, count);
}

SoloRows LeaderboardsService::GetSoloHighScoresByRankRange(int8_t role, const String& song,
                                                           uint32_t first, uint32_t last) {
  return Between(Rank(mScores.Players(role, song)), first, last);
}

SoloRows LeaderboardsService::GetSoloHighScoresByFriends(const Friends& friends, int8_t role,
                                                         const String& song) {
  return Among(Rank(mScores.Players(role, song)), friends);
}

SoloRows LeaderboardsService::GetSoloCareerHighScoresByPlayer(uint32_t player, int8_t role,
                                                              int16_t count, int16_t) {
  return Around(Rank(mScores.Players(role, kCareer)), player, count);
}

SoloRows LeaderboardsService::GetSoloCareerHighScoresByRankRange(int8_t role, uint32_t first,
                                                                 uint32_t last) {
  return Between(Rank(mScores.Players(role, kCareer)), first, last);
}

SoloRows LeaderboardsService::GetSoloCareerHighScoresByFriends(const Friends& friends,
                                                               int8_t role) {
  return Among(Rank(mScores.Players(role, kCareer)), friends);
}

DuviRows LeaderboardsService::GetDuviHighScoresByDuvi(const QKGuid& band, const String& song,
                                                      int16_t count, int16_t) {
  return Around(Rank(mScores.Bands(song)), band, count);
}

DuviRows LeaderboardsService::GetDuviHighScoresByRankRange(const String& song, uint32_t first,
                                                           uint32_t last) {
  return Between(Rank(mScores.Bands(song)), first, last);
}

DuviRows LeaderboardsService::GetDuviHighScoresByFriends(const Friends& friends,
                                                         const String& song) {
  return Among(Rank(mScores.Bands(song)), friends);
}

DuviRows LeaderboardsService::GetDuviCareerHighScoresByDuvi(const QKGuid& band, int16_t count,
                                                            int16_t) {
  return Around(Rank(mScores.Bands(kCareer)), band, count);
}

DuviRows LeaderboardsService::GetDuviCareerHighScoresByRankRange(uint32_t first, uint32_t last) {
  return Between(Rank(mScores.Bands(kCareer)), first, last);
}

DuviRows LeaderboardsService::GetDuviCareerHighScoresByFriends(const Friends& friends) {
  return Among(Rank(mScores.Bands(kCareer)), friends);
}

DuviRows LeaderboardsService::GetDuviFansByDuvi(const QKGuid& band, int16_t count, int16_t) {
  return Around(Rank(mScores.Fans()), band, count);
}

DuviRows LeaderboardsService::GetDuviFansByRankRange(uint32_t first, uint32_t last) {
  return Between(Rank(mScores.Fans()), first, last);
}

DuviRows LeaderboardsService::GetDuviFansByFriends(const Friends& friends) {
  return Among(Rank(mScores.Fans()), friends);
}

}  // namespace Dideze
