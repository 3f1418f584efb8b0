#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "middleware/base/RefCountedObject.h"
#include "middleware/base/String.h"

namespace Dideze {

/// The bytes of a text, without a terminator.
inline std::span<const uint8_t> AsBytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

/// The bytes of a key, copied by value. Keys are secrets and are never logged.
class Key : public RefCountedObject {
 public:
  Key() = default;
  explicit Key(std::span<const uint8_t> bytes) : mBytes(bytes.begin(), bytes.end()) {}

  uint32_t GetLength() const { return static_cast<uint32_t>(mBytes.size()); }
  std::span<const uint8_t> GetContent() const { return mBytes; }
  /// Sets the length, and gives the bytes for the caller to fill. Added ones are 0.
  std::span<uint8_t> PrepareContent(uint32_t length);

  /// Two lower-case hexadecimal digits for each byte.
  String ToString() const;
  bool operator==(const Key& other) const { return mBytes == other.mBytes; }

 private:
  std::vector<uint8_t> mBytes;
};

/// The key of an algorithm that takes only certain lengths.
class KeyedAlgorithm {
 public:
  virtual ~KeyedAlgorithm() = default;

  /// False, changing nothing, for a length that the algorithm does not take. Must not be called
  /// while another thread uses the algorithm.
  bool SetKey(const Key& key);
  const Key& GetKey() const { return mKey; }

 protected:
  KeyedAlgorithm(uint32_t minKeyLength, uint32_t maxKeyLength)
      : mMinKeyLength(minKeyLength), mMaxKeyLength(maxKeyLength) {}

  bool HasKey() const { return mKey.GetLength() >= mMinKeyLength; }
  virtual void KeyHasChanged() {}

 private:
  Key mKey;
  uint32_t mMinKeyLength;
  uint32_t mMaxKeyLength;
};

}  // namespace Dideze
