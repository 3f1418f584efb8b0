#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "middleware/base/RefCountedObject.h"

namespace Dideze {

/// A growable array of bytes, shared by the streams and packets that carry it. The content is the
/// meaningful start of the storage. Used by one thread at a time.
class Buffer : public RefCountedObject {
 public:
  static constexpr uint32_t kDefaultCapacity = 1024;
  static constexpr uint32_t kAtEnd = 0xFFFFFFFF;

  explicit Buffer(uint32_t capacity = kDefaultCapacity) : mStorage(capacity) {}
  explicit Buffer(std::span<const uint8_t> content);
  Buffer(const Buffer&) = default;
  /// Copies the content; the capacity never shrinks.
  Buffer& operator=(const Buffer& other);

  std::span<uint8_t> GetContent() { return {mStorage.data(), mContentSize}; }
  std::span<const uint8_t> GetContent() const { return {mStorage.data(), mContentSize}; }
  uint8_t* GetContentPtr() { return mStorage.data(); }
  const uint8_t* GetContentPtr() const { return mStorage.data(); }
  uint32_t GetContentSize() const { return mContentSize; }
  /// A size above the capacity is lowered to it.
  void SetContentSize(uint32_t size);
  void Clear() { mContentSize = 0; }

  /// The capacity.
  uint32_t GetSize() const { return static_cast<uint32_t>(mStorage.size()); }
  /// Sets the capacity, keeping the bytes that fit.
  void Resize(uint32_t capacity);
  /// Raises the capacity if it is smaller.
  void Reserve(uint32_t capacity);

  /// Writes at `offset`, doubling the capacity as needed. `data` may lie in this buffer.
  void AppendData(const void* data, uint32_t length, uint32_t offset = kAtEnd);
  void AppendData(std::span<const uint8_t> data);
  Buffer& operator+=(const Buffer& other);
  /// Fails, copying nothing, when the range leaves the content.
  bool CopyContent(void* destination, uint32_t length, uint32_t offset = 0) const;
  /// Extends the content to hold `index`.
  uint8_t& operator[](uint32_t index);
  bool operator==(const Buffer& other) const;

  /// The one-byte checksum that ends every packet, over the first `length` bytes of the content.
  uint8_t ComputeCheckSum(uint32_t length, uint8_t seed) const;
  /// The last byte, or 0.
  uint8_t GetCheckSum() const;
  void AppendCheckSum(uint8_t seed);
  void StripCheckSum();
  bool IsCheckSumValid(uint8_t seed) const;

 private:
  std::vector<uint8_t> mStorage;
  uint32_t mContentSize = 0;
};

}  // namespace Dideze
