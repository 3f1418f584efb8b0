#pragma once

#include <concepts>
#include <cstdint>
#include <list>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/system/String.h"
#include "engine/system/Symbol.h"

/// A type that streams as its own bytes, in the stream's byte order.
template <class T>
concept StreamScalar = std::is_arithmetic_v<T> || std::is_enum_v<T>;

/// The base of binary streams: big-endian unless flagged little-endian.
///
/// What it reads is not trusted. A stream that runs short, or meets a length that cannot be right,
/// fails and stays failed, and from then on reads give zeros. Readers therefore just read, and the
/// stream's owner checks Fail() once at the end.
class BinStream {
 public:
  enum SeekType : int { kSeekBegin, kSeekCur, kSeekEnd };

  // The longest texts that a stream may hold, in bytes.
  static constexpr int kMaxNameLength = 127;
  static constexpr int kMaxPathLength = 255;
  static constexpr int kMaxSymbolLength = 511;

  BinStream(const BinStream&) = delete;
  BinStream& operator=(const BinStream&) = delete;
  virtual ~BinStream() = default;

  /// What reports call this stream.
  virtual String Name() const { return "<memory>"; }
  virtual int Tell() const = 0;
  virtual int Size() const = 0;
  virtual void Flush() {}

  int Remaining() const { return Size() - Tell(); }
  bool Eof() const { return Remaining() <= 0; }
  /// A position outside the stream fails it.
  void Seek(int offset, SeekType from = kSeekBegin);
  void Skip(int bytes) { Seek(bytes, kSeekCur); }

  bool Fail() const { return mFailure.has_value(); }
  /// Fails the stream, as a reader does that meets a value it cannot accept. The first reason
  /// stays.
  void SetFailed(std::string_view why);
  String FailReason() const { return mFailure.value_or(""); }

  bool LittleEndian() const { return mLittleEndian; }

  void Read(void* data, int bytes);
  void Write(const void* data, int bytes);
  /// One number of up to 8 bytes, in the stream's byte order.
  void ReadEndian(void* data, int bytes);
  void WriteEndian(const void* data, int bytes);

  template <class T>
  T Get() {
    T value{};
    *this >> value;
    return value;
  }
  /// A 32-bit enumerator from 0 to `last`. Any other number fails the stream.
  template <class Enum>
  Enum GetEnum(Enum last) {
    return static_cast<Enum>(ReadInRange(0, static_cast<int>(last)));
  }
  /// A 32-bit number from `min` to `max`. Any other fails the stream and gives `min`.
  int ReadInRange(int min, int max);
  /// A 32-bit count of elements that each take at least `minBytesEach` of the stream.
  int ReadCount(int minBytesEach = 1);
  /// The same test for a count that was read some other way. Gives 0 when it fails.
  int CheckCount(int64_t count, int minBytesEach = 1);
  /// A 32-bit length and that many bytes.
  String ReadString(int maxLength = INT32_MAX);
  /// The same for the name of an object or a class.
  String ReadName() { return ReadString(kMaxNameLength); }
  /// Passes over the number that opens a record whose revisions all have one layout.
  void SkipRevision() { Skip(sizeof(int32_t)); }

  /// Writes `seed`, or a random one for -1, and scrambles what follows. This only discourages
  /// editing by hand; it keeps no secret.
  void EnableWriteEncryption(int seed = -1);
  void EnableReadEncryption();
  void DisableEncryption() { mScrambler.reset(); }

 protected:
  explicit BinStream(bool littleEndian = false) : mLittleEndian(littleEndian) {}

  // Each returns whether it moved all the bytes. None is called once the stream has failed.
  virtual bool ReadImpl(void* data, int bytes) = 0;
  virtual bool WriteImpl(const void* data, int bytes) = 0;
  /// `position` is from 0 to Size().
  virtual bool SeekImpl(int position) = 0;

 private:
  void Scramble(uint8_t* bytes, int count);

  bool mLittleEndian = false;
  std::optional<String> mFailure;
  std::optional<uint32_t> mScrambler;  ///< The generator's state, while scrambling.
};

/// A bool is one byte, and any but zero reads as true.
template <StreamScalar T>
BinStream& operator>>(BinStream& in, T& value) {
  if constexpr (std::same_as<T, bool>) {
    value = in.Get<uint8_t>() != 0;
  } else {
    in.ReadEndian(&value, sizeof value);
  }
  return in;
}

template <StreamScalar T>
BinStream& operator<<(BinStream& out, T value) {
  out.WriteEndian(&value, sizeof value);
  return out;
}

// Text is a 32-bit length and the bytes.
BinStream& operator>>(BinStream& in, String& text);
BinStream& operator>>(BinStream& in, Symbol& symbol);
BinStream& operator<<(BinStream& out, std::string_view text);
inline BinStream& operator<<(BinStream& out, const String& text) {
  return out << std::string_view(text);
}
inline BinStream& operator<<(BinStream& out, const char* text) {
  return out << std::string_view(text);
}
inline BinStream& operator<<(BinStream& out, Symbol symbol) { return out << symbol.View(); }

/// A resizable container. It streams as a 32-bit count and the elements.
template <class T>
concept StreamSequence = !std::is_convertible_v<T, std::string_view> && requires(T sequence) {
  sequence.resize(0);
  sequence.begin();
};

template <StreamSequence T>
BinStream& operator>>(BinStream& in, T& sequence) {
  using Element = typename T::value_type;
  sequence.resize(in.ReadCount(StreamScalar<Element> ? sizeof(Element) : 1));
  for (Element& element : sequence) in >> element;
  return in;
}

template <StreamSequence T>
BinStream& operator<<(BinStream& out, const T& sequence) {
  out << static_cast<int32_t>(sequence.size());
  for (const auto& element : sequence) out << element;
  return out;
}
