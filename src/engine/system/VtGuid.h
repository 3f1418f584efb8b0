#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>

class BinStream;

/// The 128-bit identity of a character, band or session member. All zeros means none.
class VtGuid {
 public:
  static constexpr int kNumChunks = 4;

  VtGuid() = default;
  VtGuid(uint32_t a, uint32_t b, uint32_t c, uint32_t d) : mChunks{a, b, c, d} {}
  /// An identity that no other machine or run will make.
  static VtGuid Generate();

  bool IsNull() const { return *this == VtGuid(); }
  void Clear() { mChunks = {}; }
  uint32_t Chunk32(int index) const { return mChunks[index]; }
  /// 32 hexadecimal digits.
  std::string ToString() const;

  auto operator<=>(const VtGuid&) const = default;

  friend BinStream& operator<<(BinStream& out, const VtGuid& guid);
  friend BinStream& operator>>(BinStream& in, VtGuid& guid);

 private:
  std::array<uint32_t, kNumChunks> mChunks{};
};
