#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <cstdint>
#include <type_traits>

namespace Dideze {

/// A number or an enumerator, which goes on the wire at the width of its type.
template <class T>
concept WireValue = (std::is_arithmetic_v<T> || std::is_enum_v<T>)&&!std::same_as<T, bool>;

template <class T>
using WireBytes = std::array<uint8_t, sizeof(T)>;

/// The value's bytes, least significant first.
template <WireValue T>
WireBytes<T> ToWire(T value) {
  auto bytes = std::bit_cast<WireBytes<T>>(value);
  if constexpr (std::endian::native == std::endian::big) std::reverse(bytes.begin(), bytes.end());
  return bytes;
}

template <WireValue T>
T FromWire(WireBytes<T> bytes) {
  if constexpr (std::endian::native == std::endian::big) std::reverse(bytes.begin(), bytes.end());
  return std::bit_cast<T>(bytes);
}

}  // namespace Dideze
