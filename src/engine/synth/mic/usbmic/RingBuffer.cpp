#include "engine/synth/mic/usbmic/RingBuffer.h"

#include <algorithm>

namespace usbmic {

RingBuffer::RingBuffer(size_t capacity, Allocator allocator)
    : mSamples(static_cast<int16_t*>(allocator.alloc(capacity * sizeof(int16_t), alignof(int16_t))),
               allocator.free),
      mCapacity(capacity) {}

void RingBuffer::Write(std::span<const int16_t> samples) {
  if (mSize + samples.size() > mCapacity) return;
  for (const int16_t sample : samples) mSamples[(mOldest + mSize++) % mCapacity] = sample;
}

size_t RingBuffer::Read(std::span<int16_t> samples) {
  const size_t count = std::min(samples.size(), mSize);
  for (size_t i = 0; i < count; ++i) samples[i] = mSamples[(mOldest + i) % mCapacity];
  mOldest = (mOldest + count) % mCapacity;
  mSize -= count;
  return count;
}

}  // namespace usbmic
