#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/system/String.h"

namespace mkdisc {

/// Sound in memory, from -1 to 1. Channels may differ in length; silence makes up the difference.
struct AudioClip {
  size_t Frames() const;

  int sampleRate = 44100;
  std::vector<std::vector<float>> channels;
};

/// Decodes an Ogg Vorbis file, or a WAVE file of 16, 24 or 32-bit integers or of floats. For any
/// other it gives nothing, and in `fault` what the file is, as in "is cut short".
std::optional<AudioClip> DecodeAudio(std::span<const uint8_t> file, String* fault = nullptr);

}  // namespace mkdisc
