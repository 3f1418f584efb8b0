#pragma once

// The best results of songs. Each keeper has at most one entry for a song.

#include <array>
#include <optional>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Object.h"
#include "engine/system/VtGuid.h"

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

/// A keeper that sends its flagged scores to the online service, one at a time. A failure leaves
/// the flag set, and ends the sending until it is asked for again.
class UploadingSongStatusMgr : public Vtn::Object {
 public:
  ~UploadingSongStatusMgr() override { CancelUpload(); }
  DataNode Handle(DataArray* msg, bool warn) override;

 protected:
  struct Upload {
    Symbol song;
    TrackType part = kTrackNone;

    bool operator==(const Upload&) const = default;
  };

  void CancelUpload();
  void UploadIfIdle();

  std::optional<Upload> mPending;

 private:
  /// Makes the first flagged score the pending one, and submits it.
  virtual void UploadNext() = 0;
  virtual void ClearFlag(const Upload& upload) = 0;
  bool OnAnswer(bool success);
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
class SoloSongStatusMgr : public UploadingSongStatusMgr {
 public:
  /// Returns whether that was a new best.
  bool UpdateSong(Symbol song, TrackType part, Difficulty difficulty, int score);
  int GetScore(Symbol song, TrackType part) const;
  int GetTotalScore(TrackType part, bool includeDownloads) const;
  void Clear();
  void FlagAllForUpload();
  /// Sends the flagged scores as that user's.
  void UpdateLeaderboards(int user);

  friend BinStream& operator<<(BinStream& out, const SoloSongStatusMgr& keeper);
  friend BinStream& operator>>(BinStream& in, SoloSongStatusMgr& keeper);

 private:
  void UploadNext() override;
  void ClearFlag(const Upload& upload) override;

  std::vector<SoloSongStatus> mStatuses;
  int mUser = -1;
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
class DuviSongStatusMgr : public UploadingSongStatusMgr {
 public:
  /// Returns whether any of the three was a new best.
  bool UpdateSong(Symbol song, int stars, int score, int fans);
  int GetScore(Symbol song) const;
  int GetTotalScore(bool includeDownloads) const;
  /// Highest first. A negative count gives all.
  std::vector<SongStatus> GetTopScores(int count) const;
  void FlagAllForUpload();
  /// Sends the flagged scores as that band's.
  void UpdateLeaderboards(const VtGuid& band);

  friend BinStream& operator<<(BinStream& out, const DuviSongStatusMgr& keeper);
  friend BinStream& operator>>(BinStream& in, DuviSongStatusMgr& keeper);

 private:
  void UploadNext() override;
  void ClearFlag(const Upload& upload) override;

  std::vector<DuviSongStatus> mStatuses;
  VtGuid mBand;
};
