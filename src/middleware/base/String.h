#pragma once

#include <compare>
#include <cstdarg>
#include <cstdint>
#include <string>
#include <string_view>

namespace Dideze {

/// An owned 8-bit text. One built from a null pointer is "null", and otherwise reads as empty.
class String {
 public:
  static constexpr uint32_t kLatin1 = 0;
  static constexpr uint32_t kUtf8 = 1;
  /// The encoding of the host's texts. The host sets it before the middleware starts.
  static inline uint32_t s_uiDefaultStringEncoding = kUtf8;

  String() = default;
  String(const char* text) : mText(text ? text : ""), mIsNull(!text) {}
  String(std::string text) : mText(std::move(text)) {}
  explicit String(std::string_view text) : mText(text) {}

  [[gnu::format(printf, 1, 2)]] static String Formatted(const char* format, ...);
  [[gnu::format(printf, 1, 0)]] static String FormattedList(const char* format, va_list args);
  /// Replaces the text.
  [[gnu::format(printf, 2, 3)]] void Format(const char* format, ...);

  /// Never a null pointer.
  const char* CStr() const { return mText.c_str(); }
  const std::string& Str() const { return mText; }
  operator std::string_view() const { return mText; }
  uint32_t GetLength() const { return static_cast<uint32_t>(mText.size()); }
  bool IsEmpty() const { return mText.empty(); }
  bool IsNull() const { return mIsNull; }

  friend bool operator==(const String& a, const String& b) { return a.mText == b.mText; }
  friend auto operator<=>(const String& a, const String& b) { return a.mText <=> b.mText; }
  friend String operator+(const String& a, const String& b) {
    return a.IsEmpty() ? b : String(a.mText + b.mText);
  }

 private:
  std::string mText;
  bool mIsNull = false;
};

}  // namespace Dideze
