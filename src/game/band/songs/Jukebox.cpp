#include "game/band/songs/Jukebox.h"

#include <algorithm>
#include <vector>

#include "engine/math/Rand.h"

Symbol Jukebox::Pick(std::span<const Symbol> candidates) const {
  if (candidates.empty()) return {};
  std::vector<Symbol> items(candidates.begin(), candidates.end());
  const int count = std::ssize(items);
  // Shuffled first, so that those never played all have the same chance.
  for (int i = 1; i < count; ++i) std::swap(items[i], items[RandomInt(0, i + 1)]);
  std::stable_sort(items.begin(), items.end(),
                   [this](Symbol a, Symbol b) { return LastPlayed(a) < LastPlayed(b); });
  return items[RandomInt(0, count / 2 + 1)];
}

int Jukebox::LastPlayed(Symbol item) const {
  const auto found = mLastPlayed.find(item);
  return found == mLastPlayed.end() ? -1 : found->second;
}
