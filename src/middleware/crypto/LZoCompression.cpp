#include "middleware/crypto/LZoCompression.h"

#include <lzo/lzo1x.h>

namespace Dideze {
namespace {

constexpr uint8_t kCompressed = 1;

/// The most that the compressor, which checks no bounds, can write.
uint32_t WorstCase(size_t size) { return static_cast<uint32_t>(size + size / 16 + 67); }

}  // namespace

LZoPlugin LZoPlugin::s_oPlugin;

LZoCompression::LZoCompression(Plugin* plugin)
    : CompressionAlgorithm(plugin), mWorkMemory(LZO1X_1_MEM_COMPRESS) {
  [[maybe_unused]] static const int kInitialized = lzo_init();
}

void LZoCompression::CompressImpl(std::span<const uint8_t> in, Buffer* out) {
  out->Reserve(kHeaderSize + WorstCase(in.size()));
  lzo_uint length = 0;
  lzo1x_1_compress(in.data(), in.size(), out->GetContentPtr() + kHeaderSize, &length,
                   mWorkMemory.data());
  (*out)[0] = kCompressed;
  out->SetContentSize(kHeaderSize + static_cast<uint32_t>(length));
}

void LZoCompression::DecompressImpl(uint8_t header, std::span<const uint8_t> stream, Buffer* out) {
  if (header != kCompressed) return out->AppendData(stream);
  if (stream.empty()) return LogCorruption(LZO_E_INPUT_OVERRUN);

  for (;; out->Resize(2 * out->GetSize())) {
    lzo_uint length = out->GetSize();
    const int result =
        lzo1x_decompress_safe(stream.data(), stream.size(), out->GetContentPtr(), &length, nullptr);
    if (result == LZO_E_OK) return out->SetContentSize(static_cast<uint32_t>(length));
    if (result != LZO_E_OUTPUT_OVERRUN) return LogCorruption(result);
  }
}

}  // namespace Dideze
