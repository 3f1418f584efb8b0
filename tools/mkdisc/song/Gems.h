#pragma once

// Which buttons stand for a part's notes, at each difficulty.

#include <vector>

#include "mkdisc/song/Score.h"

namespace mkdisc {

enum Level : int { kEasy, kMedium, kHard, kExpert, kNumLevels };

struct Gem {
  int tick = 0;
  int length = 0;  ///< Longer than a sixteenth for a sustain.
  int lane = 0;
};

/// The frets follow the shape of the tune. Lower levels have fewer notes, lanes and chords.
std::vector<Gem> GuitarGems(const PartScore& part, Level level);
/// Lower levels have fewer strokes, and ask for fewer limbs at once.
std::vector<Gem> DrumGems(const PartScore& part, Level level);

}  // namespace mkdisc
