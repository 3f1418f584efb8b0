#include "middleware/crypto/Key.h"

namespace Dideze {

std::span<uint8_t> Key::PrepareContent(uint32_t length) {
  mBytes.resize(length);
  return mBytes;
}

String Key::ToString() const {
  constexpr std::string_view kDigits = "0123456789abcdef";
  std::string text;
  for (const uint8_t byte : mBytes) text += {kDigits[byte / 16], kDigits[byte % 16]};
  return text;
}

bool KeyedAlgorithm::SetKey(const Key& key) {
  if (key.GetLength() < mMinKeyLength || key.GetLength() > mMaxKeyLength) return false;
  mKey = key;
  KeyHasChanged();
  return true;
}

}  // namespace Dideze
