#pragma once

#include <span>

/// What waits for the session's machines to agree on the songs that all of them have. It hears here
/// what the others send, once the catalogue has taken their lists. A panel implements it.
class SongSync {
 public:
  /// Null while there is none.
  static SongSync* Instance() { return sInstance; }

  /// The leader asks for this machine's songs.
  virtual void ReadyForSongs() = 0;
  /// To the leader: the songs of these players have come.
  virtual void ProcessedSongs(std::span<const int> players) = 0;
  /// The leader's list has come.
  virtual void SyncedSongs() = 0;

 protected:
  SongSync() { sInstance = this; }
  ~SongSync() { sInstance = nullptr; }

 private:
  static inline SongSync* sInstance = nullptr;
};
