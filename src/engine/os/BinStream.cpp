#include "engine/os/BinStream.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "engine/math/Rand.h"
#include "engine/system/MakeString.h"

namespace {
constexpr bool kHostIsLittleEndian = std::endian::native == std::endian::little;
}

void BinStream::SetFailed(std::string_view why) {
  if (!mFailure) mFailure = why;
}

void BinStream::Seek(int offset, SeekType from) {
  if (Fail()) return;
  const int64_t origin = from == kSeekBegin ? 0 : from == kSeekCur ? Tell() : Size();
  const int64_t position = origin + offset;
  if (position < 0 || position > Size() || !SeekImpl(static_cast<int>(position))) {
    return SetFailed(MakeString("cannot seek to byte %d", position));
  }
  // What is skipped was scrambled too, and the scrambler must pass over it.
  if (mScrambler && from == kSeekCur && offset > 0) {
    std::vector<uint8_t> skipped(offset);
    Scramble(skipped.data(), offset);
  }
}

void BinStream::Read(void* data, int bytes) {
  if (bytes < 0) SetFailed("negative size");
  if (bytes <= 0) return;
  if (!Fail() && !ReadImpl(data, bytes)) SetFailed("unexpected end of data");
  if (Fail()) {
    std::memset(data, 0, bytes);
  } else if (mScrambler) {
    Scramble(static_cast<uint8_t*>(data), bytes);
  }
}

void BinStream::Write(const void* data, int bytes) {
  if (bytes < 0) SetFailed("negative size");
  if (bytes == 0 || Fail()) return;
  std::vector<uint8_t> scrambled;
  if (mScrambler) {
    const auto* plain = static_cast<const uint8_t*>(data);
    scrambled.assign(plain, plain + bytes);
    Scramble(scrambled.data(), bytes);
    data = scrambled.data();
  }
  if (!WriteImpl(data, bytes)) SetFailed("cannot write");
}

void BinStream::ReadEndian(void* data, int bytes) {
  Read(data, bytes);
  auto* first = static_cast<uint8_t*>(data);
  if (mLittleEndian != kHostIsLittleEndian) std::reverse(first, first + bytes);
}

void BinStream::WriteEndian(const void* data, int bytes) {
  if (mLittleEndian == kHostIsLittleEndian) return Write(data, bytes);
  std::array<uint8_t, 8> swapped{};
  const auto* first = static_cast<const uint8_t*>(data);
  const int count = std::min<int>(bytes, swapped.size());
  for (int i = 0; i < count; ++i) swapped[i] = first[count - 1 - i];
  Write(swapped.data(), count);
}

int BinStream::ReadInRange(int min, int max) {
  const int value = Get<int32_t>();
  if (value < min || value > max) {
    SetFailed(MakeString("%d is outside %d to %d", value, min, max));
  }
  return Fail() ? min : value;
}

int BinStream::ReadCount(int minBytesEach) { return CheckCount(Get<int32_t>(), minBytesEach); }

int BinStream::CheckCount(int64_t count, int minBytesEach) {
  if (count < 0 || count > Remaining() / std::max(minBytesEach, 1)) {
    SetFailed(MakeString("a count of %d does not fit the remaining %d bytes", count, Remaining()));
  }
  return Fail() ? 0 : static_cast<int>(count);
}

String BinStream::ReadString(int maxLength) {
  const int length = ReadCount();
  if (length > maxLength) {
    SetFailed(MakeString("a text of %d bytes is longer than %d", length, maxLength));
    return {};
  }
  String text(length, '\0');
  Read(text.data(), length);
  return text;
}

void BinStream::EnableWriteEncryption(int seed) {
  if (seed == -1) seed = RandomInt();
  DisableEncryption();
  *this << seed;
  mScrambler = seed;
}

void BinStream::EnableReadEncryption() {
  DisableEncryption();
  mScrambler = Get<uint32_t>();
}

void BinStream::Scramble(uint8_t* bytes, int count) {
  uint32_t& state = *mScrambler;
  for (int i = 0; i < count; ++i) {
    state = state * 1664525u + 1013904223u;
    bytes[i] ^= state >> 24;
  }
}

BinStream& operator>>(BinStream& in, String& text) {
  text = in.ReadString();
  return in;
}

BinStream& operator>>(BinStream& in, Symbol& symbol) {
  symbol = in.ReadString(BinStream::kMaxSymbolLength);
  return in;
}

BinStream& operator<<(BinStream& out, std::string_view text) {
  const auto length = static_cast<int32_t>(text.size());
  out << length;
  out.Write(text.data(), length);
  return out;
}
