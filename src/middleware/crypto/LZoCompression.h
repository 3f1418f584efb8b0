#pragma once

#include <cstdint>
#include <vector>

#include "middleware/crypto/CompressionAlgorithm.h"

namespace Dideze {

/// Compresses to an LZO1X-1 block, under the header byte 1.
class LZoCompression : public CompressionAlgorithm {
 public:
  explicit LZoCompression(Plugin* plugin = nullptr);

 private:
  void CompressImpl(std::span<const uint8_t> in, Buffer* out) override;
  void DecompressImpl(uint8_t header, std::span<const uint8_t> stream, Buffer* out) override;

  std::vector<uint8_t> mWorkMemory;
};

class LZoPlugin : public CompressionPlugin {
 public:
  static LZoPlugin s_oPlugin;

  const char* GetGUID() const override { return "1F79E81F-0061-48e1-B000-60C23219A29E"; }
  const char* GetName() const override { return "Dideze LZo Compression Plugin"; }
  const char* GetAuthor() const override { return "Dideze"; }
  uint32_t GetVersion() const override { return 1; }
  bool IsCertified() const override { return true; }

  bool Activate() override { return true; }
  void Release() override {}
  std::unique_ptr<PluginObject> CreatePluginObject() override {
    return std::make_unique<LZoCompression>(this);
  }
};

}  // namespace Dideze
