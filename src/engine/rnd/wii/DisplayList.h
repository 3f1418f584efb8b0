#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Records triangles and strips as one list of triangles, which the device draws in a single call.
class DisplayList {
 public:
  void AddTriangle(uint16_t a, uint16_t b, uint16_t c) {
    mIndices.insert(mIndices.end(), {a, b, c});
  }

  /// Every other triangle of a strip is turned over, so that all face the way of the first.
  void AddStrip(std::span<const uint16_t> strip) {
    for (size_t i = 0; i + 2 < strip.size(); ++i) {
      AddTriangle(strip[i + i % 2], strip[i + 1 - i % 2], strip[i + 2]);
    }
  }

  std::span<const uint16_t> Indices() const { return mIndices; }

 private:
  std::vector<uint16_t> mIndices;
};
