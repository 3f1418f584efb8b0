#include "backend/services/ScoresService.h"

#include "backend/BackEndServer.h"
#include "backend/services/EntitiesService.h"
#include "game/online/protocols/QKScoresClient.h"

namespace Dideze {
namespace {

template <class Key, class Board>
const Board& FindOrEmpty(const std::map<Key, Board>& boards, const Key& key) {
  static const Board kEmpty;
  const auto found = boards.find(key);
  return found == boards.end() ? kEmpty : found->second;
}

}  // namespace

ScoresService::ScoresService(BackEndServer& server) : Service(server, QKScoresClient::kProtocolID) {
  using enum QKScoresClient::Method;
  DeclareMethod(kRecordSoloScore, &ScoresService::RecordSoloScore);
  DeclareMethod(kRecordDuviScore, &ScoresService::RecordDuviScore);
  DeclareMethod(kRecordDuviFans, &ScoresService::RecordDuviFans);
}

const ScoreBoard<uint32_t>& ScoresService::Players(int8_t role, const String& song) const {
  return FindOrEmpty(mPlayers, {role, song});
}

const ScoreBoard<QKGuid>& ScoresService::Bands(const String& song) const {
  return FindOrEmpty(mBands, song);
}

void ScoresService::RecordSoloScore(uint32_t player, int8_t role, const String& song,
                                    uint32_t score, uint32_t total, int8_t) {
  if (player != GetCallerPID()) return Refuse(Result::kAccessDenied);
  RecordPlayer(player, role, song, score);
  RecordPlayer(player, role, kCareer, total);
}

// A band's scores may come before the band does.
bool ScoresService::CallerOwns(const QKGuid& band) {
  return Server().FindService<EntitiesService>()->Claim(band, GetCallerPID());
}

void ScoresService::RecordDuviScore(const QKGuid& band, const String& song, uint32_t score,
                                    uint32_t total, uint32_t fans) {
  if (!CallerOwns(band)) return Refuse(Result::kAccessDenied);
  mBands[song].Record(band, score);
  mBands[kCareer].Record(band, total);
  mFans.Record(band, fans);
}

void ScoresService::RecordDuviFans(const QKGuid& band, uint32_t fans) {
  if (!CallerOwns(band)) return Refuse(Result::kAccessDenied);
  mFans.Record(band, fans);
}

}  // namespace Dideze
