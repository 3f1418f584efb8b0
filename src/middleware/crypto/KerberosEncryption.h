#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "middleware/crypto/ChecksumAlgorithm.h"
#include "middleware/crypto/EncryptionAlgorithm.h"
#include "middleware/crypto/KeyDerivation.h"

namespace Dideze {

/// The cipher of the back end's tickets: RC4, followed by the HMAC-MD5 of the enciphered bytes,
/// both under one key of 8 to 64 bytes.
class KerberosEncryption {
 public:
  /// Optional, and owned by the host. Without a derivation, MD5KeyDerivation is used.
  static inline std::atomic<const KeyDerivation*> s_pKeyDerivation = nullptr;
  static inline std::atomic<KeyCache*> s_pKeyCache = nullptr;

  bool SetKey(const Key& key);
  bool Encrypt(const Buffer& plain, Buffer* sealed);
  /// False, with nothing written, when the bytes were altered or sealed under another key.
  bool Decrypt(const Buffer& sealed, Buffer* plain);

  static bool Encrypt(const Buffer& plain, Buffer* sealed, const Key& key);
  static bool Decrypt(const Buffer& sealed, Buffer* plain, const Key& key);

  static Key CreateKey(uint32_t principalID, std::string_view password);
  /// Asynchronous; false when the call cannot start.
  static bool CreateKey(CallContext* context, uint32_t principalID, std::string_view password,
                        Key* result);
  static bool InitializeKey(CallContext* context, std::string_view password, Key* result);

 private:
  RC4Encryption mCipher;
  HMACChecksum mChecksum;
};

}  // namespace Dideze
