// How the machines of a session agree on the songs that all of them can play.

#include <algorithm>

#include "engine/os/file/File.h"
#include "engine/os/file/StreamChecksum.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMessages.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"

namespace {

/// Packs that were made apart can have songs of one name. So a machine lists a download twice: by
/// its name, and with its chart after this mark, which no name has. Others may know only the names.
constexpr char kChartMark = '/';

}  // namespace

String SongMgr::NameWithChart(Symbol song) const {
  constexpr int kDigestBytes = 8;
  const DataArray* audio = Entry(song, "song");
  const auto chart = FileReadAll(audio ? audio->Find<String>("midi_file") : String());
  String name = MakeString("%s%c", song, kChartMark);
  const Sha1Digest digest = Sha1(chart.value_or(std::vector<uint8_t>()));
  for (int i = 0; i < kDigestBytes; ++i) name += MakeString("%02x", digest[i]);
  return name;
}

bool SongMgr::IsAmong(const std::vector<Symbol>& remote, Symbol song) const {
  if (std::ranges::count(remote, song) == 0) return false;
  const String opening = MakeString("%s%c", song, kChartMark);
  const auto chart =
      std::ranges::find_if(remote, [&](Symbol name) { return name.View().starts_with(opening); });
  return chart == remote.end() || *chart == Symbol(NameWithChart(song));
}

bool SongMgr::IsSongShared(Symbol song) const {
  return !IsDownload(song) || std::ranges::count(mSharedSongs, song) > 0;
}

void SongMgr::ResetSharedSongs() {
  mSharedUnlocked.clear();
  mRemoteSongs.clear();
  GetRankedSongs(mSharedSongs, true);
  std::erase_if(mSharedSongs, [this](Symbol song) { return !CheckVersion(song); });
}

void SongMgr::SendSongsToLeader() {
  ResetSharedSongs();
  TheNetSession->SendMsg(TheSessionMgr->GetLeaderNum(),
                         LocalSongsMsg(TheDuviUserMgr->GetLocalParticipantNums(), SongsToSend()));
}

std::vector<Symbol> SongMgr::SongsToSend() const {
  std::vector<Symbol> songs;
  GetRankedSongs(songs, true);
  for (size_t i = 0, count = songs.size(); i < count; ++i) {
    if (IsDownload(songs[i])) songs.emplace_back(NameWithChart(songs[i]));
  }
  return songs;
}

void SongMgr::ProcessRemoteSharedSongs(uint32_t machine, const std::vector<Symbol>& remote) {
  mRemoteSongs[machine] = remote;
  std::erase_if(mSharedSongs,
                [&](Symbol song) { return IsDownload(song) && !IsAmong(remote, song); });
  AddSharedUnlocked(remote);
}

void SongMgr::ShareSongsAnew() {
  const size_t numGone = std::erase_if(
      mRemoteSongs, [](const auto& list) { return !TheNetSession->HasPlayerOn(list.first); });
  // Whoever has taken the lead over knows only what all had in common.
  if (numGone == 0 && !TheNetSession->IsLocal()) return;
  const auto lists = std::exchange(mRemoteSongs, {});
  ResetSharedSongs();
  for (const auto& [machine, songs] : lists) ProcessRemoteSharedSongs(machine, songs);
  SendSharedSongList();
}

void SongMgr::SendSharedSongList() const {
  std::vector<Symbol> songs = mSharedSongs;
  for (const Symbol song : mSharedUnlocked) {
    if (std::ranges::count(songs, song) == 0) songs.push_back(song);
  }
  TheNetSession->SendMsgToAll(SharedSongsMsg(songs));
}

void SongMgr::SyncSharedSongs(const std::vector<Symbol>& songs) {
  mSharedSongs = songs;
  AddSharedUnlocked(songs);
}

void SongMgr::AddSharedUnlocked(const std::vector<Symbol>& songs) {
  for (const Symbol song : songs) {
    if (IsUnlockable(song) && std::ranges::count(mSharedUnlocked, song) == 0)
      mSharedUnlocked.push_back(song);
  }
}
