#pragma once

#include <span>
#include <vector>

#include "engine/system/Symbol.h"

struct PlayerTrackConfig {
  /// The track that the player ends up on, once that is known.
  int CurrentTrack() const { return track == -1 ? originalTrack : track; }

  bool active = false;
  int originalTrack = 0;
  Symbol instrument;
  int difficulty = 0;
  int slot = 0;
  bool notSessionLocal = false;  ///< Clear only for this machine's players in a network session.
  int track = -1;                ///< Assigned by PlayerTrackConfigList::Process.
};

/// Who plays which chart track, and at which difficulty. The game's set-up owns it and adds an
/// entry for each user, so an entry's index is its user number.
class PlayerTrackConfigList {
 public:
  void Reset();
  void AddConfig(int originalTrack, Symbol instrument, int difficulty, int slot,
                 bool notSessionLocal);
  /// For a user who does not play.
  void AddNullConfig() { mConfigs.emplace_back(); }

  /// Gives each player a track of the chart, whose tracks have these instruments. A player whose
  /// instrument is taken gets a new track, which copies it. False when the chart lacks one.
  bool Process(std::span<const Symbol> instruments);

  int NumConfigs() const { return static_cast<int>(mConfigs.size()); }
  const PlayerTrackConfig& GetConfig(int player) const { return mConfigs[player]; }
  std::span<const PlayerTrackConfig> Configs() const { return mConfigs; }
  int NumActivePlayers() const;
  /// Both give a user number, or -1.
  int TrackPlayer(int track) const;
  int InstrumentPlayer(Symbol instrument, int nth) const;
  bool TrackUsed(int track) const { return TrackPlayer(track) != -1; }

  /// These count the added tracks, and are known after Process.
  int NumTracks() const { return static_cast<int>(mTracks.size()); }
  int TrackDifficulty(int track) const { return mTracks[track].difficulty; }
  int SourceTrack(int track) const { return mTracks[track].source; }

 private:
  struct Track {
    int source = 0;
    int difficulty = 0;
    bool taken = false;
  };

  std::vector<PlayerTrackConfig> mConfigs;
  std::vector<Track> mTracks;
};
