#pragma once

#include "game/play/setup/GameConfig.h"

/// From the start of the first section that is being practised to the end of the last.
struct PracticeRange {
  float startMs = 0;
  float endMs = 0;
};

inline PracticeRange GetPracticeRange() {
  int first = 0;
  int last = 0;
  TheGameConfig->GetPracticeSections(first, last);
  PracticeRange range;
  float unused = 0;
  TheGameConfig->GetSectionBounds(first, range.startMs, unused);
  TheGameConfig->GetSectionBounds(last, unused, range.endMs);
  return range;
}
