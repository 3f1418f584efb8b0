#pragma once

#include <cstdint>

#include "middleware/base/Buffer.h"
#include "middleware/base/WireValue.h"

namespace Dideze {

/// A stream of bits over a Buffer, the most significant bit of each byte first. A write goes to the
/// end and leaves the position there. A read that runs short reads nothing and fails the stream.
class BitStream : public RootObject {
 public:
  BitStream() : mBuffer(MakeRef<Buffer>()) {}
  explicit BitStream(Ref<Buffer> buffer) : mBuffer(std::move(buffer)) { AdjustLength(); }

  Buffer* GetBuffer() const { return mBuffer.Get(); }
  bool HasError() const { return mError; }
  /// Makes the stream empty and forgets the error.
  void Init();
  /// Takes the buffer's whole content as the stream.
  void AdjustLength() { mLength = uint64_t{mBuffer->GetContentSize()} * 8; }

  /// Lengths and positions count bits.
  uint64_t GetLength() const { return mLength; }
  void SetPosition(uint64_t position) { mPosition = position; }
  bool CanExtract(uint64_t bits) const;

  /// Bits short of a whole byte are the most significant ones of the last byte of `data`.
  void AppendRaw(const void* data, uint64_t bits);
  bool ExtractRaw(void* data, uint64_t bits);

  template <WireValue T>
  BitStream& operator<<(T value) {
    AppendRaw(ToWire(value).data(), sizeof(T) * 8);
    return *this;
  }
  /// A failed read gives zero.
  template <WireValue T>
  BitStream& operator>>(T& value) {
    WireBytes<T> bytes{};
    ExtractRaw(bytes.data(), sizeof(T) * 8);
    value = FromWire<T>(bytes);
    return *this;
  }

  /// A 32-bit size, then the content. A failed read leaves the target as it was.
  BitStream& operator<<(const Buffer& buffer);
  BitStream& operator>>(Buffer& buffer);
  BitStream& operator>>(BitStream& stream);

 private:
  void AppendBit(bool bit);

  Ref<Buffer> mBuffer;
  uint64_t mPosition = 0;
  uint64_t mLength = 0;
  bool mError = false;
};

}  // namespace Dideze
