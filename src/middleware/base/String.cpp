#include "middleware/base/String.h"

#include <algorithm>
#include <cstdio>

namespace Dideze {

String String::FormattedList(const char* format, va_list args) {
  va_list measured;
  va_copy(measured, args);
  const int length = std::vsnprintf(nullptr, 0, format, measured);
  va_end(measured);

  std::string text(std::max(length, 0), '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, args);
  return text;
}

String String::Formatted(const char* format, ...) {
  va_list args;
  va_start(args, format);
  String text = FormattedList(format, args);
  va_end(args);
  return text;
}

void String::Format(const char* format, ...) {
  va_list args;
  va_start(args, format);
  *this = FormattedList(format, args);
  va_end(args);
}

}  // namespace Dideze
