#pragma once

#include "game/online/protocols/QKDaziRecords.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// The online service's battles between bands. The gateway owns it while logged in.
class QKDaziClient : public ServiceProtocol<ClientProtocol, 107> {
 public:
  enum Method : uint32_t {
    kGetBattleById = 1,
    kGetOpenBattles,
    kGetOpenBattleResultsByDuvi,
    kGetClosedBattleResultsByDuvi,
    kGetBattlesByDuvi,
    kGetCitiesWithOpenBattles,
    kPlayBattle,
    kGetBattleResultsByDuvi,
    kGetBattleResultsByRankRange,
    kGetBattleResultsByFriends,
    kRecordBattleScore,
    kGetDailyNews,
    kGetDailyNewsCookies,
    kGetBattleNews,
    kUnitTestDazi,
    kUpdateFriendList,
  };

  using PlayerIDs = qList<uint32_t>;
  using Rows = qList<QKDaziBattleRow>;

  QKDaziClient() {
    DeclareResults<QKDaziBattleResultsByDuviInfo>({kGetClosedBattleResultsByDuvi});
    DeclareResults<qList<QKDaziCityWithBattle>>({kGetCitiesWithOpenBattles});
    DeclareResults<String>({kGetDailyNewsCookies, kUnitTestDazi});
    DeclareResults<qList<QKDaziNewsItem>>({kGetBattleNews});
  }

  bool CallGetBattleById(ProtocolCallContext* context, uint32_t battleID, const String& language,
                         QKDaziBattleDetails* details) {
    return Call(context, kGetBattleById, battleID, language, details);
  }
  bool CallGetOpenBattles(ProtocolCallContext* context, const QKGuid& band, const String& filter,
                          const String& language, qList<QKDaziOpenBattleInfo>* battles) {
    return Call(context, kGetOpenBattles, band, filter, language, battles);
  }
  bool CallGetOpenBattleResultsByDuvi(ProtocolCallContext* context, uint32_t battleID,
                                      const QKGuid& band, const PlayerIDs& players,
                                      QKDaziBattleResultsByDuviInfo* info) {
    return Call(context, kGetOpenBattleResultsByDuvi, battleID, band, players, info);
  }
  bool CallGetBattlesByDuvi(ProtocolCallContext* context, const QKGuid& band, uint32_t quantity,
                            bool byQuantity, const String& language, const PlayerIDs& players,
                            qList<QKDaziBattleParticipatedIn>* battles) {
    return Call(context, kGetBattlesByDuvi, band, quantity, byQuantity, language, players, battles);
  }
  bool CallPlayBattle(ProtocolCallContext* context, uint32_t battleID, const QKGuid& band,
                      const PlayerIDs& players, QKDaziPlayBattleResponse* response) {
    return Call(context, kPlayBattle, battleID, band, players, response);
  }
  /// The band's own results.
  bool CallGetBattleResultsByDuvi(ProtocolCallContext* context, uint32_t battleID,
                                  const QKGuid& band, uint32_t quantity, uint32_t offset,
                                  Rows* rows) {
    return Call(context, kGetBattleResultsByDuvi, battleID, band, quantity, offset, rows);
  }
  bool CallGetBattleResultsByRankRange(ProtocolCallContext* context, uint32_t battleID,
                                       uint32_t firstRank, uint32_t lastRank, Rows* rows) {
    return Call(context, kGetBattleResultsByRankRange, battleID, firstRank, lastRank, rows);
  }
  bool CallGetBattleResultsByFriends(ProtocolCallContext* context, uint32_t battleID,
                                     const QKGuid& band, const PlayerIDs& players, Rows* rows) {
    return Call(context, kGetBattleResultsByFriends, battleID, band, players, rows);
  }
  bool CallRecordBattleScore(ProtocolCallContext* context, uint32_t battleID, const QKGuid& band,
                             uint32_t score, uint32_t stars, const PlayerIDs& players,
                             QKDaziRecordBattleResponse* response) {
    return Call(context, kRecordBattleScore, battleID, band, score, stars, players, response);
  }
  bool CallGetDailyNews(ProtocolCallContext* context, const QKGuid& band, const String& language,
                        const DateTime& since, const PlayerIDs& players, const String& cookies,
                        DateTime* newTimestamp, String* newCookies, qList<QKDaziNewsItem>* news) {
    return Call(context, kGetDailyNews, band, language, since, players, cookies, newTimestamp,
                newCookies, news);
  }
  bool CallUpdateFriendList(ProtocolCallContext* context, uint32_t playerID,
                            const qList<QKPlatformGuid>& friends, bool* accepted) {
    return Call(context, kUpdateFriendList, playerID, friends, accepted);
  }
};

}  // namespace Dideze
