#pragma once

#include <optional>
#include <vector>

#include "mkdisc/audio/AudioClip.h"
#include "mkdisc/song/Score.h"

namespace mkdisc {

/// The sound of one instrument, or of the backing: one channel or two.
struct Stem {
  Symbol instrument;
  AudioClip clip;
};

/// Plays each part with the sound font, and sets the levels so that together they are loud and
/// never clip. Nothing when the sound font cannot be read.
std::optional<std::vector<Stem>> RecordScore(const Score& score, const String& soundFont);

/// All the stems in stereo, as a loop of that length: what rings on beyond it sounds over its
/// start.
AudioClip MixLoop(const std::vector<Stem>& stems, double seconds);

}  // namespace mkdisc
