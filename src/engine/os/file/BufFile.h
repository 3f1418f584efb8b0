#pragma once

#include <cstdint>
#include <span>

#include "engine/os/file/File.h"

/// A read-only file over a block of memory, which stays its owner's and must outlive it.
class BufFile : public File {
 public:
  explicit BufFile(std::span<const uint8_t> block) : mBlock(block) {}
  BufFile(const void* block, int size) : mBlock(static_cast<const uint8_t*>(block), size) {}

  int Read(void* data, int bytes) override;
  int Write(const void*, int) override { return 0; }
  /// Counts from the start, whatever the mode.
  int Seek(int offset, SeekMode mode = kSeekBegin) override;
  int Tell() const override { return mPosition; }
  int Size() const override { return static_cast<int>(mBlock.size()); }

 private:
  std::span<const uint8_t> mBlock;
  int mPosition = 0;
};
