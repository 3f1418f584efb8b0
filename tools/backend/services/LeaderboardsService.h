#pragma once

#include "backend/services/ScoresService.h"
#include "game/online/protocols/QKResultRecords.h"

namespace Dideze {

class EntitiesService;

/// Serves pages of what the scores service has taken. A band is listed once it has been uploaded.
/// Whoever is not on a board is shown its end.
class LeaderboardsService : public Service {
 public:
  using SoloRows = qList<QKSoloResults>;
  using DuviRows = qList<QKDuviResults>;

  LeaderboardsService(BackEndServer& server, const ScoresService& scores,
                      const EntitiesService& entities);

 private:
  using Friends = qList<QKPlatformGuid>;

  SoloRows GetSoloHighScoresByPlayer(uint32_t player, int8_t role, const String& song,
                                     int16_t count, int16_t);
  SoloRows GetSoloHighScoresByRankRange(int8_t role, const String& song, uint32_t first,
                                        uint32_t last);
  SoloRows GetSoloHighScoresByFriends(const Friends& friends, int8_t role, const String& song);
  SoloRows GetSoloCareerHighScoresByPlayer(uint32_t player, int8_t role, int16_t count, int16_t);
  SoloRows GetSoloCareerHighScoresByRankRange(int8_t role, uint32_t first, uint32_t last);
  SoloRows GetSoloCareerHighScoresByFriends(const Friends& friends, int8_t role);
  DuviRows GetDuviHighScoresByDuvi(const QKGuid& band, const String& song, int16_t count, int16_t);
  DuviRows GetDuviHighScoresByRankRange(const String& song, uint32_t first, uint32_t last);
  DuviRows GetDuviHighScoresByFriends(const Friends& friends, const String& song);
  DuviRows GetDuviCareerHighScoresByDuvi(const QKGuid& band, int16_t count, int16_t);
  DuviRows GetDuviCareerHighScoresByRankRange(uint32_t first, uint32_t last);
  DuviRows GetDuviCareerHighScoresByFriends(const Friends& friends);
  DuviRows GetDuviFansByDuvi(const QKGuid& band, int16_t count, int16_t);
  DuviRows GetDuviFansByRankRange(uint32_t first, uint32_t last);
  DuviRows GetDuviFansByFriends(const Friends& friends);

  // A whole board, best first.
  std::vector<QKSoloResults> Rank(const ScoreBoard<uint32_t>& board) const;
  std::vector<QKDuviResults> Rank(const ScoreBoard<QKGuid>& board) const;

  template <class Row>
  qList<Row> Among(std::vector<Row> ranking, const Friends& friends) const;
  uint32_t OwnerOf(const QKSoloResults& row) const { return row.m_uiPID; }
  uint32_t OwnerOf(const QKDuviResults& row) const;

  const ScoresService& mScores;
  const EntitiesService& mEntities;
};

}  // namespace Dideze
