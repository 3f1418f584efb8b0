#pragma once

#include <cstdint>
#include <span>

#include "engine/os/BinStream.h"

/// Reads a block of memory, which stays its owner's and must outlive the stream.
class BufStream : public BinStream {
 public:
  explicit BufStream(std::span<const uint8_t> block, bool littleEndian = false)
      : BinStream(littleEndian), mBlock(block) {}
  BufStream(const void* block, int size, bool littleEndian = false)
      : BufStream({static_cast<const uint8_t*>(block), static_cast<size_t>(size)}, littleEndian) {}

  int Tell() const override { return mPosition; }
  int Size() const override { return static_cast<int>(mBlock.size()); }

 protected:
  bool ReadImpl(void* data, int bytes) override;
  bool WriteImpl(const void*, int) override { return false; }
  bool SeekImpl(int position) override;

 private:
  std::span<const uint8_t> mBlock;
  int mPosition = 0;
};
