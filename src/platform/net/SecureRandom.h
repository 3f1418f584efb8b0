#pragma once

#include <cstdint>
#include <span>

namespace platform {

/// Fills `bytes` from the system's random source, for keys that a peer must not guess. Ends the
/// program if the system has no such source.
void FillSecureRandom(std::span<uint8_t> bytes);

}  // namespace platform
