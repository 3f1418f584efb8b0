#include "backend/services/ScoresService.h"

#include "backend/BackEndServer.h"
#include "backend/services/EntitiesService.h"
#include "game/online/protocols/QKScoresClient.h"

namespace Dideze {
namespace {

constexpr char kPlayerRecord[] = "player's score";
constexpr char kBandRecord[] = "band's score";
constexpr char kFansRecord[] = "band's fans";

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
  GetStorage().ForEach<uint32_t, int8_t, String, uint32_t>(
      kPlayerRecord, [this](uint32_t player, int8_t role, const String& song, uint32_t score) {
        mPlayers[{role, song}].Record(player, score);
      });
  GetStorage().ForEach<QKGuid, String, uint32_t>(
      kBandRecord, [this](const QKGuid& band, const String& song, uint32_t score) {
        mBands[song].Record(band, score);
      });
  GetStorage().ForEach<QKGuid, uint32_t>(
      kFansRecord, [this](const QKGuid& band, uint32_t fans) { mFans.Record(band, fans); });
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

void ScoresService::RecordPlayer(uint32_t player, int8_t role, const String& song, uint32_t score) {
  if (mPlayers[{role, song}].Record(player, score)) {
    GetStorage().Put(kPlayerRecord, Storage::Pack(player, role, song), Storage::Pack(score));
  }
}

void ScoresService::RecordBand(const QKGuid& band, const String& song, uint32_t score) {
  if (mBands[song].Record(band, score)) {
    GetStorage().Put(kBandRecord, Storage::Pack(band, song), Storage::Pack(score));
  }
}

void ScoresService::RecordFans(const QKGuid& band, uint32_t fans) {
  if (mFans.Record(band, fans)) {
    GetStorage().Put(kFansRecord, Storage::Pack(band), Storage::Pack(fans));
  }
}

// A band's scores may come before the band does.
bool ScoresService::CallerOwns(const QKGuid& band) {
  return Server().FindService<EntitiesService>()->Claim(band, GetCallerPID());
}

void ScoresService::RecordDuviScore(const QKGuid& band, const String& song, uint32_t score,
                                    uint32_t total, uint32_t fans) {
  if (!CallerOwns(band)) return Refuse(Result::kAccessDenied);
  RecordBand(band, song, score);
  RecordBand(band, kCareer, total);
  RecordFans(band, fans);
}

void ScoresService::RecordDuviFans(const QKGuid& band, uint32_t fans) {
  if (!CallerOwns(band)) return Refuse(Result::kAccessDenied);
  RecordFans(band, fans);
}

}  // namespace Dideze
