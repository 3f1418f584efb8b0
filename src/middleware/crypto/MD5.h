#pragma once

#include <md5.h>

#include <array>
#include <cstdint>
#include <span>

namespace Dideze {

/// One MD5 digest (RFC 1321) in the making.
class MD5 {
 public:
  using Digest = std::array<uint8_t, MD5_DIGEST_LENGTH>;

  MD5() { MD5Init(&mContext); }

  /// Logged and ignored after finalize.
  MD5& update(std::span<const uint8_t> data);
  /// May be called again, for the same digest.
  Digest finalize();

 private:
  MD5_CTX mContext;
  Digest mDigest{};
  bool mFinalized = false;
};

}  // namespace Dideze
