#pragma once

#include <cstdint>

/// One pixel, as four bytes in this order. Transparent black by default.
struct Rgba {
  uint8_t r = 0;
  uint8_t g = 0;
  uint8_t b = 0;
  uint8_t a = 0;

  constexpr bool operator==(const Rgba&) const = default;
};
