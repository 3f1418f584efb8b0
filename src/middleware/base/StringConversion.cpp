#include "middleware/base/StringConversion.h"

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {
namespace {

constexpr uint8_t kContinuation = 0x80;
constexpr uint8_t kTwoByteLead = 0xC0;
constexpr uint8_t kThreeByteLead = 0xE0;
constexpr int kContinuationBits = 6;
constexpr uint8_t kContinuationMask = (1 << kContinuationBits) - 1;

std::string_view UpToTerminator(std::string_view text) { return text.substr(0, text.find('\0')); }

size_t RoomIn(uint32_t size) { return size > 0 ? size - 1 : 0; }

}  // namespace

std::string StringConversion::Char8_2T(std::string_view source, uint32_t size) {
  return std::string(UpToTerminator(source).substr(0, RoomIn(size)));
}

std::string StringConversion::TToUtf8(std::string_view source, uint32_t size) {
  std::string text;
  for (const uint8_t character : UpToTerminator(source)) {
    const bool isAscii = character < kContinuation;
    if (text.size() + (isAscii ? 1 : 2) > RoomIn(size)) break;
    if (isAscii) {
      text += static_cast<char>(character);
    } else {
      text += static_cast<char>(kTwoByteLead | character >> kContinuationBits);
      text += static_cast<char>(kContinuation | (character & kContinuationMask));
    }
  }
  return text;
}

std::string StringConversion::Utf8ToT(std::string_view source, uint32_t size) {
  source = UpToTerminator(source);
  std::string text;
  for (size_t next = 0; next < source.size() && text.size() < RoomIn(size);) {
    const uint8_t lead = source[next++];
    if (lead < kContinuation) {
      text += static_cast<char>(lead);
    } else if (lead < kTwoByteLead || lead >= kThreeByteLead) {
      _QLOG(EventLog::Always, "Utf8ToLatin1: Index of bad character %zu, char = 0x%x", text.size(),
            lead);
      break;
    } else if (next < source.size()) {
      const uint8_t rest = source[next++];
      text +=
          static_cast<char>(((lead - kTwoByteLead) << kContinuationBits) + rest - kContinuation);
    }
  }
  return text;
}

uint32_t StringConversion::GetTToUtf8BufferSize(std::string_view source) {
  return static_cast<uint32_t>(2 * UpToTerminator(source).size() + 1);
}

uint8_t StringConversion::GetCharValue(char digit) {
  return static_cast<uint8_t>(digit >= 'A' && digit <= 'F' ? digit - 'A' + 10 : digit - '0');
}

bool StringConversion::StringToHex(std::string_view text, std::span<uint8_t> bytes) {
  if (text.size() < 2 * bytes.size()) return false;
  for (size_t i = 0; i < bytes.size(); ++i) {
    bytes[i] = static_cast<uint8_t>(GetCharValue(text[2 * i]) << 4 | GetCharValue(text[2 * i + 1]));
  }
  return true;
}

void StringConverter::Encode(std::string_view text) {
  const uint32_t size = StringConversion::GetTToUtf8BufferSize(text);
  const std::string encoded = StringConversion::TToUtf8(text);
  mBuffer.assign(encoded.begin(), encoded.end());
  mBuffer.resize(size);
}

std::string StringConverter::Decode(uint32_t size) const {
  return StringConversion::Utf8ToT({mBuffer.data(), mBuffer.size()}, size);
}

}  // namespace Dideze
