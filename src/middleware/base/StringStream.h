#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "middleware/base/String.h"

namespace Dideze {

/// Builds a text piece by piece. Other types join in with an operator<< of their own.
class StringStream {
 public:
  /// A null text is written as "(null)".
  StringStream& operator<<(const char* text);
  StringStream& operator<<(const String& text);
  StringStream& operator<<(std::string_view text);
  StringStream& operator<<(const std::string& text) { return *this << std::string_view(text); }
  StringStream& operator<<(char character) { return *this << std::string_view(&character, 1); }
  StringStream& operator<<(const StringStream& other) { return *this << other.mText; }
  /// Always hexadecimal.
  StringStream& operator<<(const void* pointer);
  StringStream& operator<<(StringStream& (*manipulator)(StringStream&)) {
    return manipulator(*this);
  }
  template <std::integral T>
    requires(!std::same_as<T, bool>)
  StringStream& operator<<(T number) {
    return StreamNumber(number);
  }

  /// In hexadecimal, a negative number is written as its two's complement.
  template <std::integral T>
  StringStream& StreamNumber(T number) {
    if (mHex) return StreamHex(static_cast<std::make_unsigned_t<T>>(number));
    return *this << std::to_string(number);
  }

  void SetHex(bool hex) { mHex = hex; }
  /// Whether "0x" goes before hexadecimal numbers.
  void ShowBase(bool show) { mShowBase = show; }

  const char* CStr() const { return mText.c_str(); }
  const std::string& Str() const { return mText; }

 private:
  StringStream& StreamHex(uint64_t number);

  std::string mText;
  bool mHex = false;
  bool mShowBase = true;
};

StringStream& hex(StringStream& stream);
StringStream& dec(StringStream& stream);

}  // namespace Dideze
