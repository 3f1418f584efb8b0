#include "game/online/records/LeaderboardResultList.h"

#include <algorithm>

#include "game/online/gateway/OrbhallGateway.h"

namespace {

LeaderboardResultRow PlayerResultRow(const Dideze::QKSoloResults& record) {
  return {EntityID::Player(record.m_uiPID), record.m_strName.Str(),
          static_cast<int>(record.m_uiRank), static_cast<int32_t>(record.m_uiScore)};
}

LeaderboardResultRow DuviResultRow(const Dideze::QKDuviResults& record) {
  return {EntityID::Band(OrbhallGateway::QKToVtGuid(record.m_oGuid)), record.m_strName.Str(),
          static_cast<int>(record.m_uiRank), record.m_uiScore};
}

}  // namespace

bool RowHasHigherScore(const LeaderboardResultRow& a, const LeaderboardResultRow& b) {
  if (a.score == b.score) return a.name < b.name;
  return static_cast<uint64_t>(a.score) > static_cast<uint64_t>(b.score);
}

void LeaderboardResultList::SetLocalRows(std::vector<LeaderboardResultRow> rows) {
  mRows = std::move(rows);
  std::ranges::stable_sort(mRows, RowHasHigherScore);
  int rank = 0;
  for (LeaderboardResultRow& row : mRows) row.rank = ++rank;
}

// The service sends the largest rank first.
void PlayerResultList::Update(Message*) {
  std::transform(mAnswer.rbegin(), mAnswer.rend(), std::back_inserter(mRows), PlayerResultRow);
}

void DuviResultList::Update(Message*) {
  std::transform(mAnswer.rbegin(), mAnswer.rend(), std::back_inserter(mRows), DuviResultRow);
}
