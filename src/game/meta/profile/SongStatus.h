#pragma once

// The best results of songs. Each keeper has at most one entry for a song.

#include <array>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/system/Symbol.h"

class BinStream;

struct SongStatus {
  Symbol song;
  String name;  ///< Given only by the online service, for a song that this machine may lack.
  int stars = 0;
  int score = 0;
};

BinStream& operator<<(BinStream& out, const SongStatus& status);
BinStream& operator>>(BinStream& in, SongStatus& status);

/// The best score of any performance that a profile took part in, with that performance's stars.
class HighScoreSongStatusMgr {
 public:
  /// Returns whether that was a new best.
  bool UpdateSong(Symbol song, int stars, int score);
  int GetScore(Symbol song) const;

  friend BinStream& operator<<(BinStream& out, const HighScoreSongStatusMgr& keeper);
  friend BinStream& operator>>(BinStream& in, HighScoreSongStatusMgr& keeper);

 private:
  std::vector<SongStatus> mStatuses;
};

struct SoloSongStatus {
  struct Part {
    int score = 0;
    bool needsUpload = false;
    uint8_t difficulty = 0;
  };

  Symbol song;
  std::array<Part, 4> parts;  ///< By TrackType.
};

/// A profile's best scores when playing alone, for each part.
class SoloSongStatusMgr {
 public:
  /// Returns whether that was a new best.
  bool UpdateSong(Symbol song, TrackType part, Difficulty difficulty, int score);
  int GetScore(Symbol song, TrackType part) const;
  int GetTotalScore(TrackType part, bool includeDownloads) const;
  void Clear() { mStatuses.clear(); }

  // TODO(online): UpdateLeaderboards sends the flagged scores, one at a time.

  friend BinStream& operator<<(BinStream& out, const SoloSongStatusMgr& keeper);
  friend BinStream& operator>>(BinStream& in, SoloSongStatusMgr& keeper);

 private:
  std::vector<SoloSongStatus> mStatuses;
};

/// Each of the three numbers is a best of its own, perhaps from another performance.
struct DuviSongStatus {
  Symbol song;
  int stars = 0;
  int score = 0;
  int fans = 0;
  bool needsUpload = false;
};

/// A band's best results.
class DuviSongStatusMgr {
 public:
  /// Returns whether any of the three was a new best.
  bool UpdateSong(Symbol song, int stars, int score, int fans);
  int GetScore(Symbol song) const;
  int GetTotalScore(bool includeDownloads) const;
  /// Highest first. A negative count gives all.
  std::vector<SongStatus> GetTopScores(int count) const;

  // TODO(online): UpdateLeaderboards sends the flagged scores, one at a time.

  friend BinStream& operator<<(BinStream& out, const DuviSongStatusMgr& keeper);
  friend BinStream& operator>>(BinStream& in, DuviSongStatusMgr& keeper);

 private:
  std::vector<DuviSongStatus> mStatuses;
};
