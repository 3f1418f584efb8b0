#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "middleware/base/Buffer.h"
#include "middleware/base/Plugin.h"
#include "middleware/crypto/Key.h"

namespace Dideze {

class CallContext;
class KeyCache;

/// A digest that seals buffers and derives keys. Each user owns its own.
class ChecksumAlgorithm : public PluginObject {
 public:
  /// Appends the full digest of `data` to `out`.
  virtual bool ComputeChecksum(const Buffer& data, Buffer* out) const = 0;
  virtual uint32_t GetChecksumLength() const = 0;
  virtual bool IsReady() const { return true; }

  /// Shortens the digests that are appended and verified; 0 stands for the full length. Returns
  /// the length now in force.
  uint32_t ReduceChecksumLength(uint8_t length);
  /// Shortens a full digest, folding the surplus into the last byte kept.
  void CompressChecksum(Buffer* digest) const;

  bool AppendChecksum(Buffer* buffer) const;
  /// Strips the trailing digest, if there are that many bytes, and answers whether it was right.
  bool RemoveChecksum(Buffer* buffer) const;

  /// The seed, digested `iterations` times over.
  Key DeriveKey(std::span<const uint8_t> seed, uint32_t iterations) const;
  /// The same as a job that works in slices. `result` is written only while the call is in
  /// progress, and `cache`, which may be null, outlives the job. False when the call cannot start.
  static bool DeriveKey(CallContext* context, std::unique_ptr<ChecksumAlgorithm> algorithm,
                        std::span<const uint8_t> seed, uint32_t iterations, Key* result,
                        KeyCache* cache);

 private:
  uint32_t GetReducedLength() const;
  Buffer ComputeReducedChecksum(const Buffer& data) const;

  uint8_t mReducedLength = 0;
};

class MD5Checksum : public ChecksumAlgorithm {
 public:
  bool ComputeChecksum(const Buffer& data, Buffer* out) const override;
  uint32_t GetChecksumLength() const override { return 16; }

  static Key MD5DerivedKey(std::span<const uint8_t> seed, uint32_t iterations) {
    return MD5Checksum().DeriveKey(seed, iterations);
  }
};

/// A checksum that only the holders of its key can compute. Not ready until it has one.
class KeyedChecksumAlgorithm : public ChecksumAlgorithm, public KeyedAlgorithm {
 public:
  bool IsReady() const override { return HasKey(); }

 protected:
  using KeyedAlgorithm::KeyedAlgorithm;
};

/// HMAC-MD5 (RFC 2104), with a key of 8 to 64 bytes.
class HMACChecksum : public KeyedChecksumAlgorithm {
 public:
  HMACChecksum() : KeyedChecksumAlgorithm(8, kBlockSize) {}

  bool ComputeChecksum(const Buffer& data, Buffer* out) const override;
  uint32_t GetChecksumLength() const override { return 16; }

 private:
  static constexpr uint32_t kBlockSize = 64;

  void KeyHasChanged() override;

  std::array<uint8_t, kBlockSize> mInnerPad{};
  std::array<uint8_t, kBlockSize> mOuterPad{};
};

}  // namespace Dideze
