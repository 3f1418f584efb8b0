#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/os/BinStream.h"

/// A stream over bytes of its own, which grow as it is written.
class MemStream : public BinStream {
 public:
  explicit MemStream(bool littleEndian = false) : BinStream(littleEndian) {}
  /// Starts at the beginning of `bytes`.
  explicit MemStream(std::vector<uint8_t> bytes, bool littleEndian = false)
      : BinStream(littleEndian), mBytes(std::move(bytes)) {}

  int Tell() const override { return mPosition; }
  int Size() const override { return static_cast<int>(mBytes.size()); }

  /// Valid until the stream grows.
  std::span<uint8_t> Bytes() { return mBytes; }
  std::span<const uint8_t> Bytes() const { return mBytes; }
  /// Leaves the stream empty.
  std::vector<uint8_t> TakeBytes();

  void Reserve(int bytes) { mBytes.reserve(bytes); }
  void Resize(int bytes);
  /// Erases all before the position, which becomes 0.
  void Compact();

 protected:
  bool ReadImpl(void* data, int bytes) override;
  bool WriteImpl(const void* data, int bytes) override;
  bool SeekImpl(int position) override;

 private:
  std::vector<uint8_t> mBytes;
  int mPosition = 0;
};
