#pragma once

#include <array>
#include <cstdint>

/// One pixel, as four bytes in this order. Transparent black by default.
struct Rgba {
  uint8_t r = 0;
  uint8_t g = 0;
  uint8_t b = 0;
  uint8_t a = 0;

  constexpr bool operator==(const Rgba&) const = default;
};

inline constexpr uint8_t kOpaqueAlpha = 255;

/// A square of pixels in rows: the unit of tiled and compressed images.
inline constexpr int kTileSide = 4;
using PixelTile = std::array<Rgba, kTileSide * kTileSide>;
