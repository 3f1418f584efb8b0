#pragma once

#include "backend/Service.h"
#include "backend/battles/Standing.h"
#include "game/online/protocols/QKDaziClient.h"

namespace Dideze {

class EntitiesService;
struct QKDuvi;

/// Battles between bands. It has none until its host opens some, and knows a band once that has
/// been uploaded. Its texts are in one language. The player ids that a request names are not
/// believed: the caller is who has logged in.
class BattlesService : public Service {
 public:
  BattlesService(BackEndServer& server, const EntitiesService& entities);

  /// Gives it the next id, from 1, and ranks `results` from the start. A battle that storage has
  /// under the same `eventName` goes on instead; if it has closed it stays so, beside the new one.
  Battle& Open(QKDaziOpenBattleInfo listing, const QKDaziBattleDetails& details,
               const std::vector<Battle::Entry>& results = {});
  /// Null when there is none.
  Battle* Find(uint32_t id);

 private:
  using PlayerIDs = QKDaziClient::PlayerIDs;
  using Rows = QKDaziClient::Rows;

  QKDaziBattleDetails GetBattleById(uint32_t id, const String&);
  qList<QKDaziOpenBattleInfo> GetOpenBattles(const QKGuid&, const String&, const String&);
  QKDaziBattleResultsByDuviInfo GetOpenBattleResultsByDuvi(uint32_t id, const QKGuid& band,
                                                           const PlayerIDs&);
  qList<QKDaziBattleParticipatedIn> GetBattlesByDuvi(const QKGuid& band, uint32_t quantity, bool,
                                                     const String&, const PlayerIDs&);
  QKDaziPlayBattleResponse PlayBattle(uint32_t id, const QKGuid& band, const PlayerIDs&);
  Rows GetBattleResultsByDuvi(uint32_t id, const QKGuid& band, uint32_t quantity, uint32_t offset);
  Rows GetBattleResultsByRankRange(uint32_t id, uint32_t first, uint32_t last);
  Rows GetBattleResultsByFriends(uint32_t id, const QKGuid& band, const PlayerIDs&);
  QKDaziRecordBattleResponse RecordBattleScore(uint32_t id, const QKGuid& band, uint32_t score,
                                               uint32_t stars, const PlayerIDs&);
  void GetDailyNews(const QKGuid& band, const String&, const DateTime&, const PlayerIDs&,
                    const String& cookies, DateTime* newTimestamp, String* newCookies,
                    qList<QKDaziNewsItem>* news);
  bool UpdateFriendList(uint32_t player, const qList<QKPlatformGuid>& friends);

  /// Refuses the call when there is none.
  Battle* Require(uint32_t id);
  Standing StandingOf(const Battle& battle, const QKGuid& band);
  /// Null unless the caller has uploaded it.
  const QKDuvi* FindCallersBand(const QKGuid& band) const;

  const EntitiesService& mEntities;
  std::map<uint32_t, Battle> mBattles;  ///< By id.
  uint32_t mLastID = 0;
  std::map<uint32_t, std::set<uint32_t>> mFriends;  ///< By player id.
};

}  // namespace Dideze
