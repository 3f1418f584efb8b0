#include "engine/beatmatch/chart/PlayerTrackConfig.h"

#include <algorithm>

void PlayerTrackConfigList::Reset() { *this = {}; }

void PlayerTrackConfigList::AddConfig(int originalTrack, Symbol instrument, int difficulty,
                                      int slot, bool notSessionLocal) {
  mConfigs.push_back({true, originalTrack, instrument, difficulty, slot, notSessionLocal});
}

bool PlayerTrackConfigList::Process(std::span<const Symbol> instruments) {
  const int numCharted = static_cast<int>(instruments.size());
  mTracks.clear();
  for (int track = 0; track < numCharted; ++track) mTracks.push_back({.source = track});

  for (PlayerTrackConfig& config : mConfigs) {
    if (!config.active) continue;
    const int first = std::ranges::find(instruments, config.instrument) - instruments.begin();
    if (first == numCharted) return false;
    int track = first;
    while (track < numCharted &&
           (instruments[track] != config.instrument || mTracks[track].taken)) {
      ++track;
    }
    if (track == numCharted) {
      track = NumTracks();
      mTracks.push_back({.source = first});
    }
    mTracks[track].difficulty = config.difficulty;
    mTracks[track].taken = true;
    config.track = track;
  }
  return true;
}

int PlayerTrackConfigList::NumActivePlayers() const {
  return static_cast<int>(std::ranges::count_if(mConfigs, &PlayerTrackConfig::active));
}

int PlayerTrackConfigList::TrackPlayer(int track) const {
  for (int player = 0; player < NumConfigs(); ++player) {
    if (mConfigs[player].active && mConfigs[player].CurrentTrack() == track) return player;
  }
  return -1;
}

int PlayerTrackConfigList::InstrumentPlayer(Symbol instrument, int nth) const {
  for (int player = 0; player < NumConfigs(); ++player) {
    const PlayerTrackConfig& config = mConfigs[player];
    if (config.active && config.instrument == instrument && nth-- == 0) return player;
  }
  return -1;
}
