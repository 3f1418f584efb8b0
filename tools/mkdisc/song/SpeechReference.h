#pragma once

#include <cstdint>
#include <vector>

#include "mkdisc/audio/AudioClip.h"

namespace mkdisc {

/// The reference file with which the game judges spoken words: an analysis of each frame of the
/// recorded voice, made as the game analyses the player's. It has no frames when there is no voice.
std::vector<uint8_t> SpeechReferenceBytes(const AudioClip& vocals);

}  // namespace mkdisc
