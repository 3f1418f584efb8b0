#pragma once

// The encodings of a net message's fields. A field travels as BinStream writes it, unless it is
// wrapped in one of the adapters here; each serves for both writing and reading.

#include <tuple>
#include <vector>

#include "engine/os/stream/MemStream.h"

/// Bytes that only their receiver understands: a 32-bit length, then the bytes.
using NetBlob = std::vector<uint8_t>;

namespace net_payload {

template <class... Fields>
void Write([[maybe_unused]] BinStream& out, const Fields&... fields) {
  (void(out << fields), ...);
}

template <class... Fields>
void Read([[maybe_unused]] BinStream& in, Fields&&... fields) {
  (void(in >> fields), ...);
}

/// An integer of which only the low byte travels. It arrives as 0 to 255.
template <class Int>
struct AsByte {
  explicit AsByte(Int& field) : value(field) {}
  Int& value;

  friend BinStream& operator<<(BinStream& out, AsByte self) {
    return out << static_cast<uint8_t>(self.value);
  }
  friend BinStream& operator>>(BinStream& in, AsByte self) {
    self.value = in.Get<uint8_t>();
    return in;
  }
};

/// A vector whose count is one byte, so that only the first (size modulo 256) elements travel.
template <class List>
struct ByteCounted {
  explicit ByteCounted(List& field) : list(field) {}
  List& list;

  friend BinStream& operator<<(BinStream& out, ByteCounted self) {
    const auto count = static_cast<uint8_t>(self.list.size());
    out << count;
    for (int i = 0; i < count; ++i) out << self.list[i];
    return out;
  }
  friend BinStream& operator>>(BinStream& in, ByteCounted self) {
    self.list.resize(in.CheckCount(in.Get<uint8_t>()));
    for (auto& element : self.list) in >> element;
    return in;
  }
};

/// A field that travels only when an earlier one, `present`, is true.
template <class Field>
struct OnlyIf {
  OnlyIf(const bool& flag, Field& field) : present(flag), value(field) {}
  const bool& present;
  Field& value;

  friend BinStream& operator<<(BinStream& out, OnlyIf self) {
    return self.present ? out << self.value : out;
  }
  friend BinStream& operator>>(BinStream& in, OnlyIf self) {
    return self.present ? in >> self.value : in;
  }
};

/// The most that a packed block may hold, packed or plain.
inline constexpr int kMaxPackedBytes = 1'000'000;

/// The plain size, the packed size and the raw deflate data.
void WritePackedBlock(BinStream& out, std::span<const uint8_t> plain);
/// Fails the stream for a block that is too large, damaged or not of the size that it states.
NetBlob ReadPackedBlock(BinStream& in);

/// Fields that travel together, deflated. It keeps references to fields, and copies of adapters.
template <class... Fields>
struct Packed {
  explicit Packed(Fields&&... all) : fields(std::forward<Fields>(all)...) {}
  std::tuple<Fields...> fields;

  friend BinStream& operator<<(BinStream& out, const Packed& self) {
    MemStream plain;
    std::apply([&](auto&... each) { Write(plain, each...); }, self.fields);
    WritePackedBlock(out, plain.Bytes());
    return out;
  }
  friend BinStream& operator>>(BinStream& in, Packed& self) {
    MemStream plain(ReadPackedBlock(in));
    std::apply([&](auto&... each) { Read(plain, each...); }, self.fields);
    if (plain.Fail() || !plain.Eof()) in.SetFailed("its packed block is damaged");
    return in;
  }
};

template <class... Fields>
Packed(Fields&&...) -> Packed<Fields...>;

/// Whether the packed block that comes next is too large; if so, the rest of the stream is skipped.
bool SkipOversizedBlock(BinStream& in);

/// A message's last field, packed, where the receiver is to learn that it was too large.
template <class Flag, class Field>
struct PackedUnless {
  PackedUnless(Flag& flag, Field& field) : oversized(flag), value(field) {}
  Flag& oversized;
  Field& value;

  friend BinStream& operator<<(BinStream& out, PackedUnless self) {
    return out << Packed(self.value);
  }
  friend BinStream& operator>>(BinStream& in, PackedUnless self) {
    self.oversized = SkipOversizedBlock(in);
    if (!self.oversized) Read(in, Packed(self.value));
    return in;
  }
};

}  // namespace net_payload

/// Declares how a plain record inside a payload travels: its fields, in order.
#define NET_RECORD(Record, ...)                                      \
  void SaveFields(BinStream& out) const {                            \
    using namespace net_payload;                                     \
    Write(out, __VA_ARGS__);                                         \
  }                                                                  \
  void LoadFields(BinStream& in) {                                   \
    using namespace net_payload;                                     \
    Read(in, __VA_ARGS__);                                           \
  }                                                                  \
  friend BinStream& operator<<(BinStream& out, const Record& self) { \
    self.SaveFields(out);                                            \
    return out;                                                      \
  }                                                                  \
  friend BinStream& operator>>(BinStream& in, Record& self) {        \
    self.LoadFields(in);                                             \
    return in;                                                       \
  }
