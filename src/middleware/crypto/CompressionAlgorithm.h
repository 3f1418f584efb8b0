#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "middleware/base/Buffer.h"
#include "middleware/base/Plugin.h"
#include "middleware/base/diagnostics/ProfilingUnit.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// Compresses payloads. Its output is a header byte, then either the input as it was (header 0) or
/// the engine's stream. The header does not name the engine, so stations must agree on it. Owned by
/// the network; safe on any thread.
class CompressionAlgorithm : public PluginObject {
 public:
  /// Replaces the content of `out`, which is another buffer, with at most one byte more than `in`.
  void Compress(const Buffer& in, Buffer* out);
  /// Corrupt data is logged and leaves the buffer empty.
  void Decompress(Buffer* buffer);

  /// What Compress has taken and given in all.
  uint32_t GetBytesIn() const { return mBytesIn; }
  uint32_t GetBytesOut() const { return mBytesOut; }

 protected:
  static constexpr uint8_t kStored = 0;
  static constexpr uint32_t kHeaderSize = 1;

  using PluginObject::PluginObject;

  /// Writes the header and the stream to `out`, whether or not that saves anything.
  virtual void CompressImpl(std::span<const uint8_t> in, Buffer* out) = 0;
  /// Leaves `out` empty when the stream is corrupt.
  virtual void DecompressImpl(uint8_t header, std::span<const uint8_t> stream, Buffer* out) = 0;

  static void LogCorruption(int error);

 private:
  CriticalSection mLock;
  /// Decompress works here, which spares it an allocation for each packet.
  Buffer mResult;
  std::atomic<uint32_t> mBytesIn = 0;
  std::atomic<uint32_t> mBytesOut = 0;
  ProfilingUnit mCompressionTime{"Compression"};
  ProfilingUnit mDecompressionTime{"Decompression"};
};

/// A plug-in whose objects are compression algorithms.
class CompressionPlugin : public Plugin {
 public:
  static constexpr uint32_t kType = 2;
  uint32_t GetType() const override { return kType; }
};

}  // namespace Dideze
