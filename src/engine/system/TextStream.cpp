#include "engine/system/TextStream.h"

#include "engine/system/MakeString.h"

TextStream& TextStream::operator<<(std::string_view text) {
  Print(text);
  return *this;
}

TextStream& TextStream::operator<<(const std::string& text) {
  return *this << std::string_view(text);
}

TextStream& TextStream::operator<<(const char* text) {
  return *this << std::string_view(text ? text : "");
}

TextStream& TextStream::operator<<(Symbol symbol) { return *this << symbol.View(); }

TextStream& TextStream::operator<<(char character) {
  return *this << std::string_view(&character, 1);
}

TextStream& TextStream::operator<<(double number) { return *this << MakeString("%g", number); }
