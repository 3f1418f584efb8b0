#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mkdisc/audio/AudioClip.h"

namespace mkdisc {

constexpr float kDefaultMoggQuality = 0.3f;

/// The bytes of a .mogg file: the clip as one Ogg Vorbis stream, behind a seek map. The same clip
/// always gives the same bytes. Quality runs from -0.1 to 1. Nothing when the encoder cannot take
/// the clip's rate or number of channels.
std::optional<std::vector<uint8_t>> EncodeMogg(const AudioClip& clip,
                                               float quality = kDefaultMoggQuality);

/// The same stream alone, as a plain Ogg file.
std::optional<std::vector<uint8_t>> EncodeVorbis(const AudioClip& clip,
                                                 float quality = kDefaultMoggQuality);

}  // namespace mkdisc
