#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "middleware/base/RefCountedObject.h"

namespace Dideze {

/// The bytes of an application's message, as the host hands them over and gets them back.
class qBuffer : public RefCountedObject {
 public:
  using iterator = std::vector<uint8_t>::const_iterator;

  explicit qBuffer(uint32_t capacity = 0) { mBytes.reserve(capacity); }

  uint32_t size() const { return static_cast<uint32_t>(mBytes.size()); }
  const uint8_t* data() const { return mBytes.data(); }
  iterator begin() const { return mBytes.begin(); }
  iterator end() const { return mBytes.end(); }

  void clear() { mBytes.clear(); }
  void push_back(std::span<const uint8_t> bytes) {
    mBytes.insert(mBytes.end(), bytes.begin(), bytes.end());
  }

 private:
  std::vector<uint8_t> mBytes;
};

}  // namespace Dideze
