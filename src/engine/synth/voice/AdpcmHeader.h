#pragma once

#include <cstdint>
#include <span>

#include "platform/audio/Sound.h"

/// Adaptive-PCM sample data opens with a big-endian header of this size.
constexpr int kAdpcmHeaderBytes = 96;

/// The sound that such data describes; an empty one when the header is cut short.
platform::Sound ReadAdpcmSound(std::span<const uint8_t> data);
