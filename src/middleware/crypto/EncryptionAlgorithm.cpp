#include "middleware/crypto/EncryptionAlgorithm.h"

#include <numeric>
#include <utility>

namespace Dideze {
namespace {

constexpr uint32_t kMinKeyLength = 5;
constexpr uint32_t kMaxKeyLength = 64;

}  // namespace

TextSetting& RC4Encryption::DefaultKeySetting() {
  static TextSetting sSetting("DefaultEncryptionKey", "dV7#q");
  return sSetting;
}

Key RC4Encryption::GetDefaultKey() { return Key(AsBytes(DefaultKeySetting().GetValue())); }

RC4Encryption::RC4Encryption() : EncryptionAlgorithm(kMinKeyLength, kMaxKeyLength) {
  SetKey(GetDefaultKey());
}

void RC4Encryption::KeyHasChanged() {
  const std::span<const uint8_t> key = GetKey().GetContent();
  std::iota(mInitialState.begin(), mInitialState.end(), 0);
  uint8_t j = 0;
  for (size_t i = 0; i < mInitialState.size(); ++i) {
    j += key[i % key.size()] + mInitialState[i];
    std::swap(mInitialState[i], mInitialState[j]);
  }
}

// Fails when the default key was of a refused length, rather than send a payload in the clear.
bool RC4Encryption::Encrypt(Buffer* inOut) {
  EncryptDecrypt(inOut->GetContent());
  return HasKey();
}

void RC4Encryption::EncryptDecrypt(std::span<uint8_t> data) const {
  if (!HasKey()) return;
  std::array<uint8_t, 256> state = mInitialState;
  uint8_t i = 0;
  uint8_t j = 0;
  for (uint8_t& byte : data) {
    const uint8_t first = state[++i];
    j += first;
    const uint8_t second = state[j];
    state[i] = second;
    state[j] = first;
    byte ^= state[static_cast<uint8_t>(first + second)];
  }
}

}  // namespace Dideze
