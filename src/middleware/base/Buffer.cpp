#include "middleware/base/Buffer.h"

#include <algorithm>
#include <cstring>

#include "middleware/base/SystemError.h"
#include "middleware/base/WireValue.h"

namespace Dideze {

Buffer::Buffer(std::span<const uint8_t> content)
    : mStorage(content.begin(), content.end()), mContentSize(GetSize()) {}

Buffer& Buffer::operator=(const Buffer& other) {
  if (this == &other) return *this;
  Clear();
  Reserve(other.mContentSize);
  return *this += other;
}

void Buffer::SetContentSize(uint32_t size) { mContentSize = std::min(size, GetSize()); }

void Buffer::Resize(uint32_t capacity) {
  mStorage.resize(capacity);
  SetContentSize(mContentSize);
}

void Buffer::Reserve(uint32_t capacity) {
  if (capacity > GetSize()) Resize(capacity);
}

void Buffer::AppendData(const void* data, uint32_t length, uint32_t offset) {
  if (offset == kAtEnd) offset = mContentSize;
  const size_t end = size_t{offset} + length;

  // Outlives the copy, since `data` may point into it.
  std::vector<uint8_t> outgrown;
  if (end > mStorage.size()) {
    size_t capacity = std::max<size_t>(mStorage.size(), 1);
    while (capacity < end) capacity *= 2;
    outgrown = std::exchange(mStorage, std::vector<uint8_t>(capacity));
    std::ranges::copy(outgrown, mStorage.begin());
  }
  if (length > 0) std::memmove(&mStorage[offset], data, length);
  mContentSize = std::max(mContentSize, static_cast<uint32_t>(end));
}

void Buffer::AppendData(std::span<const uint8_t> data) {
  AppendData(data.data(), static_cast<uint32_t>(data.size()));
}

Buffer& Buffer::operator+=(const Buffer& other) {
  AppendData(other.GetContent());
  return *this;
}

bool Buffer::CopyContent(void* destination, uint32_t length, uint32_t offset) const {
  if (size_t{offset} + length > mContentSize) return Refuse(SystemError::kBufferExtractionOverflow);
  std::ranges::copy(GetContent().subspan(offset, length), static_cast<uint8_t*>(destination));
  return true;
}

uint8_t& Buffer::operator[](uint32_t index) {
  if (index >= GetSize()) Resize(std::max(index + index / 2, index + 1));
  mContentSize = std::max(mContentSize, index + 1);
  return mStorage[index];
}

bool Buffer::operator==(const Buffer& other) const {
  return std::ranges::equal(GetContent(), other.GetContent());
}

// Whole words are summed first, so their carries make this differ from a plain sum of the bytes.
uint8_t Buffer::ComputeCheckSum(uint32_t length, uint8_t seed) const {
  std::span<const uint8_t> bytes = GetContent().first(std::min(length, mContentSize));
  uint32_t words = 0;
  for (WireBytes<uint32_t> word; bytes.size() >= word.size(); bytes = bytes.subspan(word.size())) {
    std::memcpy(word.data(), bytes.data(), word.size());
    words += FromWire<uint32_t>(word);
  }
  uint8_t sum = seed;
  for (const uint8_t byte : bytes) sum += byte;
  for (const uint8_t byte : ToWire(words)) sum += byte;
  return sum;
}

uint8_t Buffer::GetCheckSum() const { return mContentSize > 0 ? GetContent().back() : 0; }

void Buffer::AppendCheckSum(uint8_t seed) {
  const uint8_t sum = ComputeCheckSum(mContentSize, seed);
  AppendData(&sum, sizeof sum);
}

void Buffer::StripCheckSum() {
  if (mContentSize > 0) --mContentSize;
}

bool Buffer::IsCheckSumValid(uint8_t seed) const {
  return mContentSize > 0 && ComputeCheckSum(mContentSize - 1, seed) == GetCheckSum();
}

}  // namespace Dideze
