#include "backend/services/ScoresService.h"

#include "backend/BackEndServer.h"
#include "backend/services/EntitiesService.h"
#include "game/online/protocols/QKScoresClient.h"

namespace Dideze {
namespace {

constexpr char kPlayerRecord[] = "player's score";
constexpr char kBandRecord[] = "band's score";
constexpr char kFansRecord[] = "band's fans";
constexpr size_t kMaxSongBytes = 256;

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
        Record(mPlayers, {role, song}, player, score, player);
      });
  GetStorage().ForEach<QKGuid, String, uint32_t>(
      kBandRecord, [this](const QKGuid& band, const String& song, uint32_t score) {
        Record(mBands, song, band, score, OwnerOf(band));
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
  if (song.Str().size() > kMaxSongBytes) return Refuse(Result::kInvalidArgument);
  RecordPlayer(player, role, song, score);
  RecordPlayer(player, role, kCareer, total);
}

uint32_t ScoresService::OwnerOf(const QKGuid& band) const {
  return Server().FindService<EntitiesService>()->OwnerOf(band);
}

template <class Boards, class Who>
bool ScoresService::Record(Boards& boards, const typename Boards::key_type& title, const Who& who,
                           uint32_t score, uint32_t owner) {
  const uint32_t best = FindOrEmpty(boards, title).ScoreOf(who);
  if (score <= best) return false;
  if (best == 0 && mNumScores[owner]++ >= kMaxScores) return Refuse<bool>(Result::kInvalidArgument);
  return boards[title].Record(who, score);
}

void ScoresService::RecordPlayer(uint32_t player, int8_t role, const String& song, uint32_t score) {
  if (Record(mPlayers, {role, song}, player, score, player)) {
    GetStorage().Put(kPlayerRecord, Storage::Pack(player, role, song), Storage::Pack(score));
  }
}

void ScoresService::RecordBand(const QKGuid& band, const String& song, uint32_t score) {
  if (Record(mBands, song, band, score, OwnerOf(band))) {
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
  if (song.Str().size() > kMaxSongBytes) return Refuse(Result::kInvalidArgument);
  RecordBand(band, song, score);
  RecordBand(band, kCareer, total);
  RecordFans(band, fans);
}

void ScoresService::RecordDuviFans(const QKGuid& band, uint32_t fans) {
  if (!CallerOwns(band)) return Refuse(Result::kAccessDenied);
  RecordFans(band, fans);
}

}  // namespace Dideze
