#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "engine/system/String.h"
#include "engine/system/Symbol.h"

/// One argument of MakeString, with its type. It borrows text, so it lives only for the call.
struct FormatArg {
  enum class Kind : uint8_t { kSigned, kUnsigned, kFloat, kText };

  template <std::integral T>
  FormatArg(T value)
      : kind(std::is_signed_v<T> ? Kind::kSigned : Kind::kUnsigned),
        integer(static_cast<int64_t>(value)) {}
  template <class T>
    requires std::is_enum_v<T>
  FormatArg(T value) : integer(static_cast<int64_t>(value)) {}
  FormatArg(double value) : kind(Kind::kFloat), real(value) {}
  FormatArg(std::string_view value) : kind(Kind::kText), text(value) {}
  FormatArg(const String& value) : kind(Kind::kText), text(value) {}
  FormatArg(const char* value) : kind(Kind::kText), text(value ? value : "") {}
  FormatArg(Symbol value) : kind(Kind::kText), text(value.View()) {}

  Kind kind = Kind::kSigned;
  int64_t integer = 0;
  double real = 0;
  std::string_view text;
};

String FormatArgs(std::string_view format, std::initializer_list<FormatArg> args);
String FormatArgs(std::string_view format, const FormatArg* arg, const FormatArg* end);

/// Formats in the manner of printf. The format may come from data: each argument is printed as what
/// it really is, and a conversion without an argument stays in the text.
template <class... Args>
String MakeString(std::string_view format, const Args&... args) {
  return FormatArgs(format, {FormatArg(args)...});
}
