#include "middleware/crypto/CompressionAlgorithm.h"

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

void CompressionAlgorithm::Compress(const Buffer& in, Buffer* out) {
  ScopedCS lock(mLock);
  const ProfilingUnit::Scope timing(mCompressionTime);
  out->Clear();
  CompressImpl(in.GetContent(), out);

  const uint32_t size = out->GetContentSize();
  if (size == 0 || size - kHeaderSize >= in.GetContentSize()) {
    out->Clear();
    out->AppendData(&kStored, kHeaderSize);
    *out += in;
  }
  mBytesIn += in.GetContentSize();
  mBytesOut += out->GetContentSize();
}

void CompressionAlgorithm::Decompress(Buffer* buffer) {
  if (buffer->GetContentSize() == 0) return;
  const uint8_t header = buffer->GetContent().front();
  const std::span<const uint8_t> stream = buffer->GetContent().subspan(kHeaderSize);

  ScopedCS lock(mLock);
  const ProfilingUnit::Scope timing(mDecompressionTime);
  mResult.Clear();
  if (header == kStored) {
    mResult.AppendData(stream);
  } else {
    DecompressImpl(header, stream, &mResult);
  }
  *buffer = mResult;
}

void CompressionAlgorithm::LogCorruption(int error) {
  _QLOG(EventLog::Fatal, "Corruption in buffer decompression. Got error: %d", error);
}

}  // namespace Dideze
