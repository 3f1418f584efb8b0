#pragma once

// Bytes as they travel: spelt out by hand, or made and read by the codecs.

#include "middleware/rmc/Codec.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {

// Expected bytes are spelt with these, which owe nothing to the codecs under test.

inline Bytes operator+(Bytes left, const Bytes& right) {
  for (const uint8_t byte : right) left.push_back(byte);
  return left;
}
inline Bytes U16(uint16_t value) { return {uint8_t(value), uint8_t(value >> 8)}; }
inline Bytes U32(uint32_t value) { return U16(value) + U16(value >> 16); }
inline Bytes Counted(const Bytes& bytes) { return U32(bytes.size()) + bytes; }
inline Bytes Text(std::string_view text) {
  return U16(text.size() + 1) + Bytes(text.begin(), text.end()) + Bytes{0};
}

template <class... T>
Bytes Encoded(const T&... values) {
  Message message;
  AddValues(message, values...);
  return {message.GetPayload().begin(), message.GetPayload().end()};
}

template <class... T>
bool Decode(const Bytes& bytes, T&... values) {
  Message message(BufferOf(Counted(bytes)));
  return ExtractValues(message, values...);
}

}  // namespace Dideze
