#pragma once

#include <list>
#include <tuple>
#include <vector>

#include "middleware/base/DateTime.h"
#include "middleware/base/LogicalClock.h"
#include "middleware/base/qBuffer.h"
#include "middleware/transport/Message.h"

namespace Dideze {

class StationURL;

/// The wire form of a type in remote calls and datasets. Numbers, enumerations, bools and times
/// need no declaration. A structure lists its fields in wire order:
///
///     struct Range {
///       uint32_t first = 0;
///       uint32_t last = 0;
///       static constexpr std::tuple kFields{&Range::first, &Range::last};
///     };
///
/// Any other type has the members `void Add(Message&) const` and `void Extract(Message&)`, or
/// specialises this template. A failed read fails the message, which its owner tests once.
template <class T>
struct Codec {
  static void Add(Message& message, const T& value) {
    if constexpr (requires { value.Add(message); }) {
      value.Add(message);
    } else if constexpr (requires { T::kFields; }) {
      std::apply([&](auto... field) { (AddField(message, value.*field), ...); }, T::kFields);
    } else {
      message.Append(value);
    }
  }

  static void Extract(Message& message, T& value) {
    if constexpr (requires { value.Extract(message); }) {
      value.Extract(message);
    } else if constexpr (requires { T::kFields; }) {
      std::apply([&](auto... field) { (ExtractField(message, value.*field), ...); }, T::kFields);
    } else {
      message.Extract(&value);
    }
  }

 private:
  template <class Field>
  static void AddField(Message& message, const Field& field) {
    Codec<Field>::Add(message, field);
  }
  template <class Field>
  static void ExtractField(Message& message, Field& field) {
    if (!message.HasError()) Codec<Field>::Extract(message, field);
  }
};

/// Writes the values in order.
template <class... T>
void AddValues([[maybe_unused]] Message& message, const T&... values) {
  (Codec<T>::Add(message, values), ...);
}

/// Reads the values in order, up to the first that fails. False when the message has failed.
template <class... T>
bool ExtractValues(Message& message, T&... values) {
  ((message.HasError() ? void() : Codec<T>::Extract(message, values)), ...);
  return !message.HasError();
}

/// A 16-bit count, then the text and its terminator in the connection's encoding. A null text is
/// the count 0, which leaves the reader's text as it was.
template <>
struct Codec<String> {
  static void Add(Message& message, const String& text);
  static void Extract(Message& message, String& text);
};

template <>
struct Codec<StationURL> {
  static void Add(Message& message, const StationURL& url);
  static void Extract(Message& message, StationURL& url);
};

/// A 16-bit length and the bytes. Reading appends.
template <>
struct Codec<qBuffer> {
  static void Add(Message& message, const qBuffer& bytes);
  static void Extract(Message& message, qBuffer& bytes);
};

/// A 32-bit length and the bytes. Reading appends.
template <>
struct Codec<Buffer> {
  static void Add(Message& message, const Buffer& buffer);
  static void Extract(Message& message, Buffer& buffer);
};

/// Bytes without a length, which take up the rest of a message.
struct BufferTail {
  Buffer bytes;

  void Add(Message& message) const { message << bytes; }
  void Extract(Message& message);
};

/// The codec of a class that wraps one number.
template <class T, class Number, Number (T::*kGet)() const>
struct NumberCodec {
  static void Add(Message& message, const T& value) { message.Append((value.*kGet)()); }
  static void Extract(Message& message, T& value) {
    if (Number number; message.Extract(&number)) value = T(number);
  }
};

template <>
struct Codec<qResult> : NumberCodec<qResult, uint32_t, &qResult::GetCode> {};
template <>
struct Codec<DateTime> : NumberCodec<DateTime, uint64_t, &DateTime::GetValue> {};
template <class T>
struct Codec<LogicalClockTmpl<T>>
    : NumberCodec<LogicalClockTmpl<T>, T, &LogicalClockTmpl<T>::GetValue> {};

/// A 32-bit count and the elements. The count is not trusted: reading ends with the message.
template <class List>
struct ListCodec {
  static void Add(Message& message, const List& list) {
    message.Append(static_cast<uint32_t>(list.size()));
    for (const auto& element : list) AddValues(message, element);
  }

  static void Extract(Message& message, List& list) {
    list.clear();
    for (auto count = message.Get<uint32_t>(); count > 0; --count) {
      typename List::value_type element{};
      if (!ExtractValues(message, element)) return;
      list.push_back(std::move(element));
    }
  }
};

template <class T>
struct Codec<std::list<T>> : ListCodec<std::list<T>> {};
template <class T>
struct Codec<std::vector<T>> : ListCodec<std::vector<T>> {};

}  // namespace Dideze
