#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "middleware/base/Buffer.h"
#include "middleware/base/Plugin.h"
#include "middleware/base/SystemSetting.h"
#include "middleware/crypto/Key.h"

namespace Dideze {

/// A cipher for the content of buffers. Every operation answers whether it succeeded.
class EncryptionAlgorithm : public PluginObject, public KeyedAlgorithm {
 public:
  virtual bool Encrypt(Buffer* inOut) = 0;
  virtual bool Decrypt(Buffer* inOut) = 0;
  bool Encrypt(const Buffer& in, Buffer* out) { return Encrypt(&(*out = in)); }
  bool Decrypt(const Buffer& in, Buffer* out) { return Decrypt(&(*out = in)); }

  /// Describes the last failure.
  virtual const char* GetErrorString() const { return "Encryption Error"; }

 protected:
  using KeyedAlgorithm::KeyedAlgorithm;
};

/// RC4, with a key of 5 to 64 bytes. Every buffer starts the key stream afresh, so a lost packet
/// does not disturb the next one, and threads may share an engine.
class RC4Encryption : public EncryptionAlgorithm {
 public:
  /// The key of a new engine. Stations that talk to each other must agree on it.
  static TextSetting& DefaultKeySetting();
  static Key GetDefaultKey();

  RC4Encryption();

  using EncryptionAlgorithm::Decrypt;
  using EncryptionAlgorithm::Encrypt;
  bool Encrypt(Buffer* inOut) override;
  bool Decrypt(Buffer* inOut) override { return Encrypt(inOut); }
  void EncryptDecrypt(std::span<uint8_t> data) const;

 private:
  void KeyHasChanged() override;

  std::array<uint8_t, 256> mInitialState{};
};

}  // namespace Dideze
