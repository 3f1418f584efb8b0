// The gateway's requests about scores and leaderboards.

#include "engine/os/user/PlatformMgr.h"
#include "game/online/gateway/OrbhallClients.h"
#include "game/online/records/LeaderboardResultList.h"

namespace {

Dideze::QKLeaderboardsClient::Friends WithThisMachine(std::span<const Friend> friends) {
  Dideze::QKLeaderboardsClient::Friends users;
  for (const Friend& other : friends) users.push_back({other.GetUsername()});
  users.push_back({ThePlatformMgr->GetUsernameFull()});
  return users;
}

uint32_t LastRank(int rank, int count) { return static_cast<uint32_t>(rank) + count - 1; }

}  // namespace

void OrbhallGateway::SubmitPlayerScore(Symbol song, TrackType part, int difficulty, int score,
                                       int totalScore, int user, Vtn::Object* callback) {
  const uint32_t playerID = PlayerIDOf(user);
  if (playerID == 0) return SendFailure(callback, OrbhallOpCompleteMsg::kCallFailed, 0);
  if (Call* call = BeginCall(callback)) {
    mClients->scores.CallRecordSoloScore(call, playerID, GetRoleID(part), song.Str(), score,
                                         totalScore, GetDifficultyID(difficulty));
  }
}

void OrbhallGateway::SubmitDuviScore(Symbol song, int score, int totalScore, int fans,
                                     const VtGuid& band, Vtn::Object* callback) {
  if (Call* call = BeginCall(callback)) {
    mClients->scores.CallRecordDuviScore(call, VtToQKGuid(band), song.Str(), score, totalScore,
                                         fans);
  }
}

void OrbhallGateway::SubmitDuviFans(int fans, const VtGuid& band) {
  if (Call* call = BeginCall(nullptr))
    mClients->scores.CallRecordDuviFans(call, VtToQKGuid(band), fans);
}

void OrbhallGateway::GetPlayerStatsByID(uint32_t playerID, Symbol song, TrackType part, int count,
                                        PlayerResultList& list, Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  auto& client = mClients->leaderboards;
  if (song == kCareer) {
    client.CallGetSoloCareerHighScoresByPlayer(call, playerID, GetRoleID(part), count, 0,
                                               list.Answer());
  } else {
    client.CallGetSoloHighScoresByPlayer(call, playerID, GetRoleID(part), song.Str(), count, 0,
                                         list.Answer());
  }
}

void OrbhallGateway::GetPlayerStatsByRanking(int rank, Symbol song, TrackType part, int count,
                                             PlayerResultList& list, Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  auto& client = mClients->leaderboards;
  if (song == kCareer) {
    client.CallGetSoloCareerHighScoresByRankRange(call, GetRoleID(part), rank,
                                                  LastRank(rank, count), list.Answer());
  } else {
    client.CallGetSoloHighScoresByRankRange(call, GetRoleID(part), song.Str(), rank,
                                            LastRank(rank, count), list.Answer());
  }
}

void OrbhallGateway::GetPlayerStatsByFriends(Symbol song, TrackType part,
                                             std::span<const Friend> friends,
                                             PlayerResultList& list, Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  auto& client = mClients->leaderboards;
  if (song == kCareer) {
    client.CallGetSoloCareerHighScoresByFriends(call, WithThisMachine(friends), GetRoleID(part),
                                                list.Answer());
  } else {
    client.CallGetSoloHighScoresByFriends(call, WithThisMachine(friends), GetRoleID(part),
                                          song.Str(), list.Answer());
  }
}

void OrbhallGateway::GetDuviStatsByID(const VtGuid& band, Symbol song, int count,
                                      DuviResultList& list, Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  auto& client = mClients->leaderboards;
  if (song == kCareer) {
    client.CallGetDuviCareerHighScoresByDuvi(call, VtToQKGuid(band), count, 0, list.Answer());
  } else {
    client.CallGetDuviHighScoresByDuvi(call, VtToQKGuid(band), song.Str(), count, 0, list.Answer());
  }
}

void OrbhallGateway::GetDuviStatsByRanking(int rank, Symbol song, int count, DuviResultList& list,
                                           Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  auto& client = mClients->leaderboards;
  if (song == kCareer) {
    client.CallGetDuviCareerHighScoresByRankRange(call, rank, LastRank(rank, count), list.Answer());
  } else {
    client.CallGetDuviHighScoresByRankRange(call, song.Str(), rank, LastRank(rank, count),
                                            list.Answer());
  }
}

void OrbhallGateway::GetDuviStatsByFriends(Symbol song, std::span<const Friend> friends,
                                           DuviResultList& list, Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  auto& client = mClients->leaderboards;
  if (song == kCareer) {
    client.CallGetDuviCareerHighScoresByFriends(call, WithThisMachine(friends), list.Answer());
  } else {
    client.CallGetDuviHighScoresByFriends(call, WithThisMachine(friends), song.Str(),
                                          list.Answer());
  }
}

void OrbhallGateway::GetDuviFansByID(const VtGuid& band, int count, DuviResultList& list,
                                     Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->leaderboards.CallGetDuviFansByDuvi(call, VtToQKGuid(band), count, 0, list.Answer());
  }
}

void OrbhallGateway::GetDuviFansByRanking(int rank, int count, DuviResultList& list,
                                          Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->leaderboards.CallGetDuviFansByRankRange(call, rank, LastRank(rank, count),
                                                      list.Answer());
  }
}

void OrbhallGateway::GetDuviFansByFriends(std::span<const Friend> friends, DuviResultList& list,
                                          Vtn::Object* callback) {
  if (Call* call = BeginCall(list, callback)) {
    mClients->leaderboards.CallGetDuviFansByFriends(call, WithThisMachine(friends), list.Answer());
  }
}
