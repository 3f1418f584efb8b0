#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace mkdisc {

/// Sound in memory, from -1 to 1. Channels may differ in length; silence makes up the difference.
struct AudioClip {
  size_t Frames() const;

  int sampleRate = 44100;
  std::vector<std::vector<float>> channels;
};

/// Decodes an Ogg Vorbis file, or a WAVE file of 16, 24 or 32-bit integers or of floats. Nothing
/// when it is neither, or is damaged.
std::optional<AudioClip> DecodeAudio(std::span<const uint8_t> file);

}  // namespace mkdisc
