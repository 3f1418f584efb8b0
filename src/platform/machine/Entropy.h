#pragma once

#include <cstdint>
#include <span>

namespace platform {

/// Fills `bytes` from the system's random source, which is fit for secrets. Safe on any thread.
void FillWithEntropy(std::span<uint8_t> bytes);

}  // namespace platform
