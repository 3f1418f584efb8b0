#pragma once

#include <array>

/// What a player carries from one song of a set to the next.
struct PersistentPlayerData {
  float energy = 0;
  float rawCrowd = 0;
  int streak = 0;
  bool failed = false;
};

/// What a band carries. The meta performer holds it between songs.
struct PersistentGameData {
  int accumulatedScore = 0;
  float totalStars = 0;
  int longestStreak = 0;
  std::array<PersistentPlayerData, 4> players;  ///< By user number.
};
