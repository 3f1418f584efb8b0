#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>

class BinStream;

/// The encoded frames of one mono sample. A member of a SynthSample.
class SampleData {
 public:
  /// Files hold these numbers. Only kBigEndianPcm and kAdaptivePcm can be played.
  enum Format : int32_t {
    kLittleEndianPcm,
    kBigEndianPcm,
    kSmallBlocks,  ///< 112 frames in 64 bytes.
    kTenToOne,
    kLargeBlocks,  ///< 1024 frames in 192 bytes.
    kAdaptivePcm,
  };

  /// Shared with the voices that play it, so that it is never freed under them.
  using Block = std::shared_ptr<const uint8_t[]>;

  static constexpr int kRevision = 11;

  /// Where blocks come from, from now on.
  static void SetAllocator(void* (*alloc)(size_t), void (*free)(void*));

  void Reset() { *this = {}; }
  /// `path` names the data in warnings. A damaged record fails the stream and leaves no data.
  void Load(BinStream& in, std::string_view path);

  /// The bytes that this many frames take in a format.
  int SizeAs(Format format) const;

  int NumSamples() const { return mNumSamples; }
  int SampleRate() const { return mSampleRate; }
  int SizeBytes() const { return mSizeBytes; }
  Format GetFormat() const { return mFormat; }
  /// Null when the sample has no data.
  const Block& Data() const { return mData; }

 private:
  void LoadBlock(BinStream& in);

  int32_t mNumSamples = 0;
  int32_t mSampleRate = 0;
  int32_t mSizeBytes = 0;
  Format mFormat = kLittleEndianPcm;
  Block mData;
};
