#pragma once

#include <span>
#include <unordered_map>

#include "engine/system/Symbol.h"

/// Picks at random, but never what was played just now. Its owner tells it what gets played.
class Jukebox {
 public:
  /// One from the half of the candidates that was played longest ago; the empty symbol for none.
  Symbol Pick(std::span<const Symbol> candidates) const;
  void Play(Symbol item) { mLastPlayed[item] = mNumPlays++; }
  bool HasPlayed(Symbol item) const { return mLastPlayed.contains(item); }

 private:
  /// -1 for never.
  int LastPlayed(Symbol item) const;

  std::unordered_map<Symbol, int> mLastPlayed;
  int mNumPlays = 0;
};
