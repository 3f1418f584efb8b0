// How the machines of a session agree on the songs that all of them can play.

#include <algorithm>

#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMessages.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"

bool SongMgr::IsSongShared(Symbol song) const {
  return !IsDownload(song) || std::ranges::count(mSharedSongs, song) > 0;
}

void SongMgr::ResetSharedSongs() {
  mSharedUnlocked.clear();
  GetRankedSongs(mSharedSongs, true);
  std::erase_if(mSharedSongs, [this](Symbol song) { return !CheckVersion(song); });
}

void SongMgr::SendSongsToLeader() {
  ResetSharedSongs();
  std::vector<Symbol> songs;
  GetRankedSongs(songs, true);
  TheNetSession->SendMsg(TheSessionMgr->GetLeaderNum(),
                         LocalSongsMsg(TheDuviUserMgr->GetLocalParticipantNums(), songs));
}

void SongMgr::ProcessRemoteSharedSongs(const std::vector<Symbol>& remote) {
  std::erase_if(mSharedSongs, [&](Symbol song) {
    return IsDownload(song) && std::ranges::count(remote, song) == 0;
  });
  AddSharedUnlocked(remote);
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
