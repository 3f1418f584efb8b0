#pragma once

#include <concepts>
#include <string>
#include <string_view>

class DataArray;
class DataArrayPtr;
class DataNode;
class Symbol;

/// Somewhere text can be printed: the debug channel, an overlay, a log file.
class TextStream {
 public:
  virtual ~TextStream() = default;
  virtual void Print(std::string_view text) = 0;

  TextStream& operator<<(std::string_view text);
  TextStream& operator<<(const std::string& text);
  TextStream& operator<<(const char* text);
  TextStream& operator<<(Symbol symbol);
  TextStream& operator<<(char character);
  TextStream& operator<<(double number);
  TextStream& operator<<(std::integral auto number) { return *this << std::to_string(number); }

  /// Script values print as script text; a null array as "<null>".
  TextStream& operator<<(const DataArray* array);
  TextStream& operator<<(const DataArrayPtr& array);
  TextStream& operator<<(const DataNode& node);
};

/// Collects what is printed to it.
class StringStream : public TextStream {
 public:
  void Print(std::string_view text) override { mText += text; }
  const std::string& Str() const { return mText; }

 private:
  std::string mText;
};

/// Sends what this thread logs, a script's "print" included, to `stream` instead of the standard
/// output; null ends that. Returns the stream that it replaces.
TextStream* RedirectLog(TextStream* stream);
