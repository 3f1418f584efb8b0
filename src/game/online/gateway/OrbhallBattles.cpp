// The gateway's requests about battles.

#include <algorithm>

#include "engine/os/user/OnlineService.h"
#include "game/net/server/Server.h"
#include "game/online/gateway/OrbhallClients.h"
#include "game/online/records/DaziLists.h"
#include "game/online/records/DaziRecords.h"

namespace {

Dideze::QKDaziClient::PlayerIDs Players(const Server& server) {
  const std::vector<uint32_t> ids = server.GetAllPlayerIDs();
  return {ids.begin(), ids.end()};
}

}  // namespace

void OrbhallGateway::GetBattleById(uint32_t battleID, std::string_view language,
                                   DaziBattleDetails* details, Vtn::Object* callback) {
  if (Call* call = BeginCall(callback)) {
    mClients->battles.CallGetBattleById(call, battleID, Dideze::String(language),
                                        details->Answer());
  }
}

void OrbhallGateway::GetOpenBattles(const VtGuid& band, std::string_view filter,
                                    std::string_view language, DaziOpenBattlesList& list,
                                    Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->battles.CallGetOpenBattles(call, VtToQKGuid(band), Dideze::String(filter),
                                         Dideze::String(language), list.Answer());
  }
}

void OrbhallGateway::GetOpenBattleResultsByDuvi(uint32_t battleID, const VtGuid& band,
                                                DaziBattleResultsByDuviInfo* info,
                                                Vtn::Object* callback) {
  if (Call* call = BeginCall(callback)) {
    mClients->battles.CallGetOpenBattleResultsByDuvi(call, battleID, VtToQKGuid(band),
                                                     Players(mServer), info->Answer());
  }
}

void OrbhallGateway::GetBattlesByDuviByQuantity(const VtGuid& band, uint32_t quantity,
                                                std::string_view language,
                                                DaziBattlesParticipatedInList& list,
                                                Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->battles.CallGetBattlesByDuvi(call, VtToQKGuid(band), quantity, true,
                                           Dideze::String(language), Players(mServer),
                                           list.Answer());
  }
}

void OrbhallGateway::PlayBattle(uint32_t battleID, const VtGuid& band,
                                DaziPlayBattleResponse* response, Vtn::Object* callback) {
  if (Call* call = BeginCall(callback)) {
    mClients->battles.CallPlayBattle(call, battleID, VtToQKGuid(band), Players(mServer),
                                     response->Answer());
  }
}

void OrbhallGateway::GetBattleResultsByDuvi(uint32_t battleID, const VtGuid& band,
                                            uint32_t quantity, uint32_t offset,
                                            DaziBattleResultsList& list, Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->battles.CallGetBattleResultsByDuvi(call, battleID, VtToQKGuid(band), quantity, offset,
                                                 list.Answer());
  }
}

void OrbhallGateway::GetBattleResultsByRankRange(uint32_t battleID, uint32_t firstRank,
                                                 uint32_t lastRank, DaziBattleResultsList& list,
                                                 Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->battles.CallGetBattleResultsByRankRange(call, battleID, firstRank, lastRank,
                                                      list.Answer());
  }
}

void OrbhallGateway::GetBattleResultsByFriends(uint32_t battleID, const VtGuid& band,
                                               DaziBattleResultsList& list, Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->battles.CallGetBattleResultsByFriends(call, battleID, VtToQKGuid(band),
                                                    Players(mServer), list.Answer());
  }
}

void OrbhallGateway::RecordBattleScore(uint32_t battleID, const VtGuid& band, uint32_t score,
                                       uint32_t stars, DaziRecordBattleResponse* response,
                                       Vtn::Object* callback) {
  if (Call* call = BeginCall(callback)) {
    mClients->battles.CallRecordBattleScore(call, battleID, VtToQKGuid(band), score, stars,
                                            Players(mServer), response->Answer());
  }
}

void OrbhallGateway::GetDailyNews(const VtGuid& band, std::string_view language,
                                  const DateTime& since, std::string_view cookies,
                                  DaziNewsList& list, Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->battles.CallGetDailyNews(
        call, VtToQKGuid(band), Dideze::String(language), ToServiceDate(since), Players(mServer),
        Dideze::String(cookies), list.AnswerTimestamp(), list.AnswerCookies(), list.Answer());
  }
}

void OrbhallGateway::UpdateFriendList(int pad, std::span<const Friend> friends,
                                      Vtn::Object* callback) {
  Call* call = BeginCall(callback);
  if (!call) return;
  Dideze::qList<Dideze::QKPlatformGuid> users;
  for (const Friend& other : friends) users.push_back({other.GetUsername()});
  mClients->battles.CallUpdateFriendList(call, mServer.GetPlayerID(pad), users, nullptr);
}
