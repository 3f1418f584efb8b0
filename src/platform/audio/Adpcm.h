#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

/// Adaptive PCM. A packet of 8 bytes holds 14 samples: one byte that picks a predictor (high half)
/// and a scale (low half), then a signed 4-bit residual for each sample, high half first.
namespace platform::adpcm {

constexpr int kPacketBytes = 8;
constexpr int kPacketFrames = 14;
constexpr int kPacketNibbles = 2 * kPacketBytes;
constexpr int kHeaderNibbles = kPacketNibbles - kPacketFrames;
constexpr int kNumPredictors = 8;
constexpr int kCoefficientBits = 11;

/// For each predictor, the weights of the last sample and of the one before it.
using Coefficients = std::array<int16_t, 2 * kNumPredictors>;

struct History {
  int16_t last = 0;
  int16_t beforeLast = 0;
};

/// Decodes one residual (-8 to 7), and enters the sample in the history.
inline int16_t Decode(const Coefficients& coefficients, uint8_t packetHeader, int residual,
                      History& history) {
  const int predictor = (packetHeader >> 4) % kNumPredictors;
  const int64_t predicted = int64_t{coefficients[2 * predictor]} * history.last +
                            int64_t{coefficients[2 * predictor + 1]} * history.beforeLast;
  const int64_t rounded = (predicted + (1 << (kCoefficientBits - 1))) >> kCoefficientBits;
  const int64_t sample = rounded + residual * (1 << (packetHeader & 0xf));
  history = {static_cast<int16_t>(std::clamp<int64_t>(sample, INT16_MIN, INT16_MAX)), history.last};
  return history.last;
}

/// The sample at a nibble address, or the first after it when the address is a packet's header.
constexpr int64_t NibbleToFrame(int64_t nibble) {
  return nibble / kPacketNibbles * kPacketFrames +
         std::max<int64_t>(nibble % kPacketNibbles - kHeaderNibbles, 0);
}

constexpr int64_t FrameToNibble(int64_t frame) {
  return frame / kPacketFrames * kPacketNibbles + kHeaderNibbles + frame % kPacketFrames;
}

}  // namespace platform::adpcm
