#pragma once

#include <memory>
#include <span>

#include "engine/synth/mic/usbmic/UsbMic.h"

namespace usbmic {

struct Allocator {
  AllocFunc alloc = nullptr;
  FreeFunc free = nullptr;
};

/// The samples of an open stream that its client has not read yet.
class RingBuffer {
 public:
  RingBuffer(size_t capacity, Allocator allocator);

  bool IsAllocated() const { return mSamples != nullptr; }
  /// Keeps all of them, or none if they do not fit.
  void Write(std::span<const int16_t> samples);
  /// Returns how many it had.
  size_t Read(std::span<int16_t> samples);

 private:
  std::unique_ptr<int16_t[], FreeFunc> mSamples;
  size_t mCapacity;
  size_t mOldest = 0;
  size_t mSize = 0;
};

}  // namespace usbmic
