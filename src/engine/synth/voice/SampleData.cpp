#include "engine/synth/voice/SampleData.h"

#include <algorithm>
#include <cstdlib>

#include "engine/os/BinStream.h"
#include "engine/synth/voice/AdpcmHeader.h"
#include "engine/system/Debug.h"

namespace {

void* (*sAlloc)(size_t) = std::malloc;
void (*sFree)(void*) = std::free;

int64_t BytesInBlocks(int64_t frames, int blockFrames, int blockBytes) {
  return (frames + blockFrames - 1) / blockFrames * blockBytes;
}

int64_t BytesFor(int64_t frames, SampleData::Format format) {
  constexpr float kAdaptiveCompression = 3.4f;
  switch (format) {
    case SampleData::kLittleEndianPcm:
    case SampleData::kBigEndianPcm:
      return 2 * frames;
    case SampleData::kSmallBlocks:
      return BytesInBlocks(frames, 112, 64);
    case SampleData::kTenToOne:
      return frames / 5;
    case SampleData::kLargeBlocks:
      return BytesInBlocks(frames, 1024, 192);
    case SampleData::kAdaptivePcm:
      return static_cast<int64_t>(2 * frames / kAdaptiveCompression) + kAdpcmHeaderBytes;
  }
  return 0;
}

}  // namespace

void SampleData::SetAllocator(void* (*alloc)(size_t), void (*free)(void*)) {
  sAlloc = alloc;
  sFree = free;
}

void SampleData::Load(BinStream& in, std::string_view path) {
  constexpr int kFirstWithOptionalData = 11;
  Reset();
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) {
    Warn("can't load new SampleData: %s", path);
    return;
  }
  in >> mFormat >> mNumSamples >> mSampleRate >> mSizeBytes;
  if (rev < kFirstWithOptionalData || in.Get<bool>()) LoadBlock(in);
  if (in.Fail()) Reset();
}

void SampleData::LoadBlock(BinStream& in) {
  const int bytes = in.CheckCount(mSizeBytes);
  if (bytes == 0) return;
  const std::shared_ptr<uint8_t[]> block(static_cast<uint8_t*>(sAlloc(bytes)), sFree);
  in.Read(block.get(), bytes);
  mData = block;
}

int SampleData::SizeAs(Format format) const {
  return static_cast<int>(std::clamp<int64_t>(BytesFor(mNumSamples, format), 0, INT32_MAX));
}
