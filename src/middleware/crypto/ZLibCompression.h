#pragma once

#include <memory>

#include "middleware/crypto/CompressionAlgorithm.h"

struct z_stream_s;

namespace Dideze {

/// Compresses to a zlib stream. The header byte is the ratio, rounded up, as a hint to the reader.
class ZLibCompression : public CompressionAlgorithm {
 public:
  ZLibCompression();
  ~ZLibCompression() override;

 private:
  void CompressImpl(std::span<const uint8_t> in, Buffer* out) override;
  void DecompressImpl(uint8_t header, std::span<const uint8_t> stream, Buffer* out) override;

  std::unique_ptr<z_stream_s> mDeflate;
  std::unique_ptr<z_stream_s> mInflate;
};

}  // namespace Dideze
