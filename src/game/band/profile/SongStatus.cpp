#include "game/band/profile/SongStatus.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "game/band/songs/SongMgr.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

constexpr int64_t kMaxTotalScore = 2'000'000'000;

/// The song's entry, or null.
template <class Statuses>
auto* FindSong(Statuses& statuses, Symbol song) {
  const auto found = std::find_if(statuses.begin(), statuses.end(),
                                  [song](const auto& status) { return status.song == song; });
  return found == statuses.end() ? nullptr : &*found;
}

template <class Status, class ScoreOf>
int TotalScore(const std::vector<Status>& statuses, bool includeDownloads, ScoreOf scoreOf) {
  int64_t total = 0;
  for (const Status& status : statuses) {
    // The scores of a song that is gone stay, and may have been a pack's.
    if (includeDownloads || TheSongMgr->IsOnDisc(status.song)) total += scoreOf(status);
  }
  return std::clamp(total, -kMaxTotalScore, kMaxTotalScore);
}

bool IsPart(TrackType part) { return part >= 0 && part < kTrackNone; }

bool Raise(int& best, int value) { return std::exchange(best, std::max(best, value)) < value; }

bool HasHigherSongScore(const SongStatus& a, const SongStatus& b) { return a.score > b.score; }

}  // namespace

BinStream& operator<<(BinStream& out, const SongStatus& status) {
  return out << int32_t{1} << status.song << status.name << status.stars << status.score;
}

BinStream& operator>>(BinStream& in, SongStatus& status) {
  const int version = in.Get<int32_t>();
  in >> status.song;
  if (version >= 1) in >> status.name;
  return in >> status.stars >> status.score;
}

bool HighScoreSongStatusMgr::UpdateSong(Symbol song, int stars, int score) {
  SongStatus* status = FindSong(mStatuses, song);
  if (status && status->score >= score) return false;
  (status ? *status : mStatuses.emplace_back()) = {.song = song, .stars = stars, .score = score};
  return true;
}

int HighScoreSongStatusMgr::GetScore(Symbol song) const {
  const SongStatus* status = FindSong(mStatuses, song);
  return status ? status->score : 0;
}

BinStream& operator<<(BinStream& out, const HighScoreSongStatusMgr& keeper) {
  return out << keeper.mStatuses;
}

BinStream& operator>>(BinStream& in, HighScoreSongStatusMgr& keeper) {
  return in >> keeper.mStatuses;
}

DataNode UploadingSongStatusMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UploadingSongStatusMgr> kMessages{
      {OrbhallOpCompleteMsg::kType, &UploadingSongStatusMgr::OnAnswer},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void UploadingSongStatusMgr::CancelUpload() {
  OrbhallGateway::CancelOutstandingCalls(this);
  mPending.reset();
}

void UploadingSongStatusMgr::UploadIfIdle() {
  if (Orbhall && !mPending) UploadNext();
}

bool UploadingSongStatusMgr::OnAnswer(bool success) {
  const std::optional<Upload> upload = std::exchange(mPending, {});
  if (upload && success) {
    ClearFlag(*upload);
    UploadNext();
  }
  return true;
}

bool SoloSongStatusMgr::UpdateSong(Symbol song, TrackType part, Difficulty difficulty, int score) {
  if (!IsPart(part)) return false;
  SoloSongStatus* status = FindSong(mStatuses, song);
  if (status && status->parts[part].score >= score) return false;
  if (!status) status = &mStatuses.emplace_back(SoloSongStatus{song});
  status->parts[part] = {score, true, static_cast<uint8_t>(difficulty)};
  if (mPending == Upload{song, part}) CancelUpload();
  return true;
}

void SoloSongStatusMgr::Clear() {
  CancelUpload();
  mStatuses.clear();
}

void SoloSongStatusMgr::FlagAllForUpload() {
  for (SoloSongStatus& status : mStatuses) {
    for (SoloSongStatus::Part& best : status.parts) best.needsUpload = best.score > 0;
  }
}

void SoloSongStatusMgr::UpdateLeaderboards(int user) {
  mUser = user;
  UploadIfIdle();
}

void SoloSongStatusMgr::UploadNext() {
  for (const SoloSongStatus& status : mStatuses) {
    for (const TrackType part : {kTrackDrum, kTrackBass, kTrackGuitar, kTrackVocals}) {
      const SoloSongStatus::Part& best = status.parts[part];
      if (!best.needsUpload) continue;
      mPending = {status.song, part};
      return Orbhall->SubmitPlayerScore(status.song, part, best.difficulty, best.score,
                                        GetTotalScore(part, false), mUser, this);
    }
  }
}

void SoloSongStatusMgr::ClearFlag(const Upload& upload) {
  FindSong(mStatuses, upload.song)->parts[upload.part].needsUpload = false;
}

int SoloSongStatusMgr::GetScore(Symbol song, TrackType part) const {
  const SoloSongStatus* status = FindSong(mStatuses, song);
  return status && IsPart(part) ? status->parts[part].score : 0;
}

int SoloSongStatusMgr::GetTotalScore(TrackType part, bool includeDownloads) const {
  if (!IsPart(part)) return 0;
  return TotalScore(mStatuses, includeDownloads,
                    [part](const SoloSongStatus& status) { return status.parts[part].score; });
}

static BinStream& operator<<(BinStream& out, const SoloSongStatus& status) {
  out << int32_t{0} << status.song;
  for (const auto& part : status.parts) out << part.score << part.needsUpload << part.difficulty;
  return out;
}

static BinStream& operator>>(BinStream& in, SoloSongStatus& status) {
  in.Get<int32_t>();
  in >> status.song;
  for (auto& part : status.parts) in >> part.score >> part.needsUpload >> part.difficulty;
  return in;
}

BinStream& operator<<(BinStream& out, const SoloSongStatusMgr& keeper) {
  return out << int32_t{0} << keeper.mStatuses;
}

BinStream& operator>>(BinStream& in, SoloSongStatusMgr& keeper) {
  keeper.CancelUpload();
  in.Get<int32_t>();
  return in >> keeper.mStatuses;
}

bool DuviSongStatusMgr::UpdateSong(Symbol song, int stars, int score, int fans) {
  DuviSongStatus* status = FindSong(mStatuses, song);
  if (!status) {
    mStatuses.push_back({song, stars, score, fans, true});
    return true;
  }
  const bool moreFans = Raise(status->fans, fans);
  const bool moreStars = Raise(status->stars, stars);
  const bool higherScore = Raise(status->score, score);
  status->needsUpload |= higherScore;
  if (higherScore && mPending == Upload{song}) CancelUpload();
  return moreFans || moreStars || higherScore;
}

void DuviSongStatusMgr::FlagAllForUpload() {
  for (DuviSongStatus& status : mStatuses) status.needsUpload = true;
}

void DuviSongStatusMgr::UpdateLeaderboards(const VtGuid& band) {
  mBand = band;
  UploadIfIdle();
}

void DuviSongStatusMgr::UploadNext() {
  const auto best = std::ranges::find_if(mStatuses, &DuviSongStatus::needsUpload);
  if (best == mStatuses.end()) return;
  mPending = {best->song};
  Orbhall->SubmitDuviScore(best->song, best->score, GetTotalScore(false), best->fans, mBand, this);
}

void DuviSongStatusMgr::ClearFlag(const Upload& upload) {
  FindSong(mStatuses, upload.song)->needsUpload = false;
}

int DuviSongStatusMgr::GetScore(Symbol song) const {
  const DuviSongStatus* status = FindSong(mStatuses, song);
  return status ? status->score : 0;
}

int DuviSongStatusMgr::GetTotalScore(bool includeDownloads) const {
  return TotalScore(mStatuses, includeDownloads,
                    [](const DuviSongStatus& status) { return status.score; });
}

std::vector<SongStatus> DuviSongStatusMgr::GetTopScores(int count) const {
  std::vector<SongStatus> top;
  for (const DuviSongStatus& status : mStatuses) {
    top.push_back({.song = status.song, .stars = status.stars, .score = status.score});
  }
  std::stable_sort(top.begin(), top.end(), HasHigherSongScore);
  if (count >= 0 && count < std::ssize(top)) top.resize(count);
  return top;
}

static BinStream& operator<<(BinStream& out, const DuviSongStatus& status) {
  return out << int32_t{3} << status.song << status.score << status.stars << status.needsUpload
             << status.fans;
}

static BinStream& operator>>(BinStream& in, DuviSongStatus& status) {
  const int version = in.Get<int32_t>();
  in >> status.song >> status.score >> status.stars >> status.needsUpload;
  if (version >= 2) in >> status.fans;
  if (version < 3) status.needsUpload = true;
  return in;
}

BinStream& operator<<(BinStream& out, const DuviSongStatusMgr& keeper) {
  return out << int32_t{0} << keeper.mStatuses;
}

BinStream& operator>>(BinStream& in, DuviSongStatusMgr& keeper) {
  keeper.CancelUpload();
  in.Get<int32_t>();
  return in >> keeper.mStatuses;
}
