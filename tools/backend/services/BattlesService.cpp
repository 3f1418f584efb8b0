#include "backend/services/BattlesService.h"

#include <algorithm>
#include <cstdlib>

#include "backend/BackEndServer.h"
#include "backend/services/EntitiesService.h"

namespace Dideze {

namespace {

constexpr char kBattleRecord[] = "battle";
constexpr char kResultRecord[] = "battle's result";
constexpr char kFriendsRecord[] = "battler's friends";

constexpr uint32_t kNotRanked = UINT32_MAX;
constexpr uint32_t kMaxRowsPerAnswer = 64;

/// A band's cookies are the time up to which it has been told the news.
Time ToldUntil(const String& cookies) {
  const Time told(std::strtoull(cookies.CStr(), nullptr, 10));
  return told <= Battle::Now() ? told : Time();
}

}  // namespace

BattlesService::BattlesService(BackEndServer& server, const EntitiesService& entities)
    : Service(server, QKDaziClient::kProtocolID), mEntities(entities) {
  using enum QKDaziClient::Method;
  DeclareMethod(kGetBattleById, &BattlesService::GetBattleById);
  DeclareMethod(kGetOpenBattles, &BattlesService::GetOpenBattles);
  DeclareMethod(kGetOpenBattleResultsByDuvi, &BattlesService::GetOpenBattleResultsByDuvi);
  DeclareMethod(kGetBattlesByDuvi, &BattlesService::GetBattlesByDuvi);
  DeclareMethod(kPlayBattle, &BattlesService::PlayBattle);
  DeclareMethod(kGetBattleResultsByDuvi, &BattlesService::GetBattleResultsByDuvi);
  DeclareMethod(kGetBattleResultsByRankRange, &BattlesService::GetBattleResultsByRankRange);
  DeclareMethod(kGetBattleResultsByFriends, &BattlesService::GetBattleResultsByFriends);
  DeclareMethod(kRecordBattleScore, &BattlesService::RecordBattleScore);
  DeclareMethod(kGetDailyNews, &BattlesService::GetDailyNews);
  DeclareMethod(kUpdateFriendList, &BattlesService::UpdateFriendList);
  GetStorage().ForEach<uint32_t, std::vector<uint32_t>>(
      kFriendsRecord, [this](uint32_t player, const std::vector<uint32_t>& friends) {
        mFriends[player] = {friends.begin(), friends.end()};
      });
}

Battle& BattlesService::Open(QKDaziOpenBattleInfo listing, const QKDaziBattleDetails& details,
                             const std::vector<Battle::Entry>& results) {
  const auto add = [&](uint32_t id, Time opening) {
    listing.battleID = id;
    Battle& battle = mBattles.try_emplace(id, listing, details, opening).first->second;
    for (Battle::Entry result : results) {
      result.recorded = opening;
      battle.Record(result);
    }
    GetStorage().ForEach<uint32_t, QKGuid, Battle::Entry>(
        kResultRecord, [&](uint32_t battleID, const QKGuid&, const Battle::Entry& result) {
          if (battleID == id) battle.Record(result);
        });
    return &battle;
  };

  Battle* latest = nullptr;
  GetStorage().ForEach<uint32_t, String, Time>(
      kBattleRecord, [&](uint32_t id, const String& eventName, Time opening) {
        mLastID = std::max(mLastID, id);
        if (eventName == listing.eventName) latest = add(id, opening);
      });
  if (latest && latest->IsOpen()) return *latest;
  const Time now = Battle::Now();
  GetStorage().Put(kBattleRecord, Storage::Pack(++mLastID), Storage::Pack(listing.eventName, now));
  return *add(mLastID, now);
}

Battle* BattlesService::Find(uint32_t id) {
  const auto found = mBattles.find(id);
  return found != mBattles.end() ? &found->second : nullptr;
}

Battle* BattlesService::Require(uint32_t id) {
  Battle* battle = Find(id);
  return battle ? battle : Refuse<Battle*>(Result::kInvalidArgument);
}

Standing BattlesService::StandingOf(const Battle& battle, const QKGuid& band) {
  return Standing(battle, band, mFriends[GetCallerPID()]);
}

QKDaziBattleDetails BattlesService::GetBattleById(uint32_t id, const String&) {
  const Battle* battle = Require(id);
  return battle ? battle->Details() : QKDaziBattleDetails();
}

qList<QKDaziOpenBattleInfo> BattlesService::GetOpenBattles(const QKGuid&, const String&,
                                                           const String&) {
  qList<QKDaziOpenBattleInfo> open;
  for (const auto& [id, battle] : mBattles) {
    if (battle.IsOpen()) open.push_back(battle.Listing());
  }
  return open;
}

QKDaziBattleResultsByDuviInfo BattlesService::GetOpenBattleResultsByDuvi(uint32_t id,
                                                                         const QKGuid& band,
                                                                         const PlayerIDs&) {
  const Battle* battle = Require(id);
  if (!battle) return {};
  const Standing standing = StandingOf(*battle, band);
  return {standing.Carrot(), standing.Rank() ? standing.Rank() : kNotRanked, battle->NumRanked()};
}

qList<QKDaziBattleParticipatedIn> BattlesService::GetBattlesByDuvi(const QKGuid& band,
                                                                   uint32_t quantity, bool,
                                                                   const String&,
                                                                   const PlayerIDs&) {
  qList<QKDaziBattleParticipatedIn> newestFirst;
  for (const auto& [id, battle] : mBattles) {
    const QKDaziOpenBattleInfo& listing = battle.Listing();
    if (const uint32_t rank = battle.RankOf(band)) {
      newestFirst.push_front({listing.battleID, listing.displayName, rank, false, listing.coverArt,
                              battle.NumRanked()});
    }
  }
  newestFirst.resize(std::min<size_t>(newestFirst.size(), quantity));
  return newestFirst;
}

QKDaziPlayBattleResponse BattlesService::PlayBattle(uint32_t id, const QKGuid& band,
                                                    const PlayerIDs&) {
  QKDaziPlayBattleResponse response;
  const Battle* battle = Find(id);
  if (!battle || !battle->IsOpen()) {
    response.rivalName = QKDaziPlayBattleResponse::kBattleClosed;
  } else if (!FindCallersBand(band)) {
    response.rivalName = QKDaziPlayBattleResponse::kBandNotFound;
  } else if (const Battle::Entry* rival = battle->RivalOf(band)) {
    response = {true, rival->name, rival->score, rival->stars, {}, rival->logo};
  } else {
    response.canPlay = true;
  }
  return response;
}

// Only a band's best result is kept.
BattlesService::Rows BattlesService::GetBattleResultsByDuvi(uint32_t id, const QKGuid& band,
                                                            uint32_t quantity, uint32_t offset) {
  const Battle* battle = Require(id);
  const uint32_t rank = battle ? battle->RankOf(band) : 0;
  return rank != 0 && quantity > 0 && offset == 0 ? Rows{battle->RowAt(rank)} : Rows();
}

BattlesService::Rows BattlesService::GetBattleResultsByRankRange(uint32_t id, uint32_t first,
                                                                 uint32_t last) {
  const Battle* battle = Require(id);
  last = battle ? std::min(last, battle->NumRanked()) : 0;
  Rows rows;
  for (uint32_t rank = std::max(first, 1u); rank <= last && rows.size() < kMaxRowsPerAnswer;
       ++rank) {
    rows.push_back(battle->RowAt(rank));
  }
  return rows;
}

BattlesService::Rows BattlesService::GetBattleResultsByFriends(uint32_t id, const QKGuid& band,
                                                               const PlayerIDs&) {
  const Battle* battle = Require(id);
  return battle ? StandingOf(*battle, band).FriendsRows() : Rows();
}

// A result that comes too late is acknowledged all the same, or the game would send it for ever.
QKDaziRecordBattleResponse BattlesService::RecordBattleScore(uint32_t id, const QKGuid& band,
                                                             uint32_t score, uint32_t stars,
                                                             const PlayerIDs&) {
  const QKDuvi* entrant = FindCallersBand(band);
  if (!entrant) return Refuse<QKDaziRecordBattleResponse>(Result::kInvalidArgument);
  Battle* battle = Find(id);
  if (!battle) return {};
  const Battle::Entry entry{
      band, entrant->m_strName, entrant->m_strLogo, GetCallerPID(), score, stars, {}};
  if (const Battle::Entry* kept = battle->IsOpen() ? battle->Record(entry) : nullptr) {
    GetStorage().Put(kResultRecord, Storage::Pack(id, band), Storage::Pack(*kept));
  }
  const Standing standing = StandingOf(*battle, band);
  return {"", standing.Rank(), standing.Carrot(), "", ""};
}

void BattlesService::GetDailyNews(const QKGuid& band, const String&, const DateTime&,
                                  const PlayerIDs&, const String& cookies, DateTime* newTimestamp,
                                  String* newCookies, qList<QKDaziNewsItem>* news) {
  for (const auto& [id, battle] : mBattles) {
    if (const auto item = StandingOf(battle, band).News(ToldUntil(cookies))) news->push_back(*item);
  }
  *newTimestamp = DateTime::GetSystemTime();
  *newCookies = std::to_string(Battle::Now().Millis());
}

bool BattlesService::UpdateFriendList(uint32_t player, const qList<QKPlatformGuid>& friends) {
  if (player != GetCallerPID()) return Refuse<bool>(Result::kInvalidArgument);
  std::set<uint32_t>& known = mFriends[player];
  known.clear();
  for (const QKPlatformGuid& other : friends) {
    if (const auto* account = Server().GetAccounts().FindByName(other.m_strName))
      known.insert(account->id);
  }
  GetStorage().Put(kFriendsRecord, Storage::Pack(player),
                   Storage::Pack(std::vector(known.begin(), known.end())));
  return true;
}

const QKDuvi* BattlesService::FindCallersBand(const QKGuid& band) const {
  const QKDuvi* found = mEntities.FindDuvi(band);
  return found && found->m_uiOwnerPID == GetCallerPID() ? found : nullptr;
}

}  // namespace Dideze
