#pragma once

#include <cstdint>
#include <span>

#include "middleware/base/Buffer.h"
#include "middleware/base/String.h"
#include "middleware/base/Time.h"
#include "middleware/base/WireValue.h"

namespace Dideze {

/// A cursor over a Buffer, little-endian. Writes go to the end of the content; reads advance the
/// position. A read that runs short gives zero and fails the stream until Clear, so a caller reads
/// a whole record and then tests HasError once.
class ByteStream : public RootObject {
 public:
  /// The most that a string's 16-bit count, which includes the terminator, can say.
  static constexpr uint32_t kMaxStringSize = 0xFFFF;

  ByteStream() : mBuffer(MakeRef<Buffer>()) {}
  explicit ByteStream(Ref<Buffer> buffer) : mBuffer(std::move(buffer)) {}

  Buffer* GetBuffer() const { return mBuffer.Get(); }
  bool HasError() const { return mError; }
  void SetError() { mError = true; }
  /// Empties the buffer and forgets the error.
  void Clear();

  uint32_t GetLength() const { return mBuffer->GetContentSize(); }
  /// Refused beyond the buffer's capacity.
  bool SetLength(uint32_t length);
  uint32_t GetPosition() const { return mPosition; }
  /// Refused beyond the content.
  bool SetPosition(uint32_t position);
  uint32_t GetRemaining() const { return mPosition < GetLength() ? GetLength() - mPosition : 0; }
  /// Whether `length` more bytes can be read. If not, that is logged and the stream fails.
  bool ValidateBufferLimit(uint32_t length);

  void AppendRaw(const void* data, uint32_t length) { mBuffer->AppendData(data, length); }
  /// When too few bytes remain, copies those, zeroes the rest and fails.
  bool ExtractRaw(void* destination, uint32_t length);
  /// Reads without copying; the view lasts until the buffer changes. When too few bytes remain, it
  /// is empty, nothing is consumed and the stream fails.
  std::span<const uint8_t> ExtractView(uint32_t length);

  template <WireValue T>
  void Append(T value) {
    AppendRaw(ToWire(value).data(), sizeof(T));
  }
  void Append(std::same_as<bool> auto value) { Append(uint8_t{value}); }
  void Append(Time time) { Append(time.Millis()); }

  template <WireValue T>
  bool Extract(T* value) {
    WireBytes<T> bytes;
    const bool whole = ExtractRaw(bytes.data(), sizeof(T));
    *value = whole ? FromWire<T>(bytes) : T{};
    return whole;
  }
  bool Extract(bool* value);
  /// A failed read leaves the time as it was.
  bool Extract(Time* time);

  template <class T>
  T Get() {
    T value{};
    Extract(&value);
    return value;
  }

  /// Writes a 16-bit count, the text and its terminator. A null text writes nothing and gives
  /// false. A text that would not fit in `bufferSize` bytes fails the stream.
  bool AppendString(const String& text, uint32_t bufferSize = kMaxStringSize);
  /// A text that takes more than `maxLength` bytes with its terminator is consumed, but cut, and
  /// fails the stream. A count of 0 gives false and changes nothing else.
  bool ExtractString(String* text, uint32_t maxLength = kMaxStringSize);

  template <class T>
    requires WireValue<T> || std::same_as<T, bool> || std::same_as<T, Time>
  ByteStream& operator<<(T value) {
    Append(value);
    return *this;
  }
  template <class T>
    requires WireValue<T> || std::same_as<T, bool> || std::same_as<T, Time>
  ByteStream& operator>>(T& value) {
    Extract(&value);
    return *this;
  }
  /// The content alone, without a count.
  ByteStream& operator<<(const Buffer& buffer);

 private:
  Ref<Buffer> mBuffer;
  uint32_t mPosition = 0;
  bool mError = false;
};

}  // namespace Dideze
