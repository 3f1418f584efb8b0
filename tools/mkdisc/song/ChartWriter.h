#pragma once

#include <cstdint>
#include <vector>

#include "mkdisc/song/Score.h"

namespace mkdisc {

/// The song's chart, as a standard MIDI file.
std::vector<uint8_t> ChartBytes(const Score& score);

/// The drum trainer's chart, in which each section's drums are a pattern.
std::vector<uint8_t> BeatLibraryBytes(const Score& score);

}  // namespace mkdisc
