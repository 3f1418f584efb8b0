#pragma once

#include "engine/system/Symbol.h"

/// A verse, a chorus or another named part of a song.
struct PracticeSection {
  Symbol name;  ///< A token of the locale.
  int startTick = 0;
  int endTick = -1;
  // Only the list of practice sections fills these in.
  float startMs = 0;
  float endMs = 0;
};
