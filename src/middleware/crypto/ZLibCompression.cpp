#include "middleware/crypto/ZLibCompression.h"

#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {
namespace {

std::unique_ptr<z_stream> NewStream() {
  auto stream = std::make_unique<z_stream>();
  stream->zalloc = [](void*, uInt count, uInt size) { return DidezeCRTCalloc(count, size); };
  stream->zfree = [](void*, void* block) { DidezeCRTFree(block); };
  return stream;
}

/// Aims the stream at `in`, and at the storage of `out` from `offset` on.
void Aim(z_stream& stream, std::span<const uint8_t> in, Buffer* out, uint32_t offset) {
  stream.next_in = in.data();
  stream.avail_in = static_cast<uInt>(in.size());
  stream.next_out = out->GetContentPtr() + offset;
  stream.avail_out = out->GetSize() - offset;
}

}  // namespace

ZLibCompression::ZLibCompression() : mDeflate(NewStream()), mInflate(NewStream()) {
  deflateInit(mDeflate.get(), Z_DEFAULT_COMPRESSION);
  inflateInit(mInflate.get());
}

ZLibCompression::~ZLibCompression() {
  deflateEnd(mDeflate.get());
  inflateEnd(mInflate.get());
}

void ZLibCompression::CompressImpl(std::span<const uint8_t> in, Buffer* out) {
  deflateReset(mDeflate.get());
  out->Reserve(kHeaderSize + static_cast<uint32_t>(deflateBound(mDeflate.get(), in.size())));
  Aim(*mDeflate, in, out, kHeaderSize);
  if (deflate(mDeflate.get(), Z_FINISH) != Z_STREAM_END) return;

  const auto length = static_cast<uint32_t>(mDeflate->total_out);
  const float ratio = static_cast<float>(in.size()) / static_cast<float>(length) + 1;
  (*out)[0] = static_cast<uint8_t>(std::min<float>(ratio, UINT8_MAX));
  out->SetContentSize(kHeaderSize + length);
}

void ZLibCompression::DecompressImpl(uint8_t header, std::span<const uint8_t> stream, Buffer* out) {
  out->Reserve(static_cast<uint32_t>(kHeaderSize + stream.size()) * header);
  int result = Z_OK;
  for (;; out->Resize(2 * out->GetSize())) {
    inflateReset(mInflate.get());
    Aim(*mInflate, stream, out, 0);
    result = inflate(mInflate.get(), Z_FINISH);
    // A stream that was cut short gives Z_BUF_ERROR too, but leaves room.
    const bool outOfRoom = (result == Z_BUF_ERROR || result == Z_OK) && mInflate->avail_out == 0;
    if (!outOfRoom) break;
  }
  if (result == Z_STREAM_END)
    return out->SetContentSize(static_cast<uint32_t>(mInflate->total_out));

  LogCorruption(result);
  _QLOG(EventLog::Fatal,
        "It is possible that the compression algorithm used is not the same on the party's side. "
        "See Network::UseCompressionAlgorithm.");
}

}  // namespace Dideze
