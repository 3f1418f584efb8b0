#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Dideze {

/// Conversions between the host's Latin-1 texts ("T") and the UTF-8 of the wire. A source ends at
/// its first zero byte. `size` limits the result as a buffer of that size would: to size - 1 bytes.
class StringConversion {
 public:
  static constexpr uint32_t kAnySize = 0xFFFFFFFF;

  static std::string Char8_2T(std::string_view source, uint32_t size = kAnySize);
  static std::string T2Char8(std::string_view source, uint32_t size = kAnySize) {
    return Char8_2T(source, size);
  }
  static std::string TToUtf8(std::string_view source, uint32_t size = kAnySize);
  /// The text ends before the first byte that cannot be decoded.
  static std::string Utf8ToT(std::string_view source, uint32_t size = kAnySize);
  /// The most that the text can take in UTF-8, with its terminator.
  static uint32_t GetTToUtf8BufferSize(std::string_view source);

  /// The value of a hexadecimal digit. Only upper-case letters are digits.
  static uint8_t GetCharValue(char digit);
  /// False, with nothing written, when the text has fewer than two digits for each byte.
  static bool StringToHex(std::string_view text, std::span<uint8_t> bytes);
};

/// The zero-filled work buffer in which a text is encoded for the wire or decoded from it.
class StringConverter {
 public:
  /// Has room for a received text of `length` characters.
  explicit StringConverter(uint32_t length = 0) : mBuffer(size_t{length} * 3) {}

  /// Leaves GetTToUtf8BufferSize bytes: the encoded text, then zeros.
  void Encode(std::string_view text);
  std::string Decode(uint32_t size = StringConversion::kAnySize) const;

  char* GetBuffer() { return mBuffer.data(); }
  uint32_t GetBufferSize() const { return static_cast<uint32_t>(mBuffer.size()); }

 private:
  std::vector<char> mBuffer;
};

}  // namespace Dideze
