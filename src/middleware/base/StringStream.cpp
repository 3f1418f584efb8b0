#include "middleware/base/StringStream.h"

#include <cinttypes>

namespace Dideze {
namespace {

constexpr std::string_view kNullText = "(null)";

}  // namespace

StringStream& StringStream::operator<<(const char* text) {
  return *this << (text ? std::string_view(text) : kNullText);
}

StringStream& StringStream::operator<<(const String& text) {
  return *this << (text.IsNull() ? kNullText : std::string_view(text));
}

StringStream& StringStream::operator<<(std::string_view text) {
  mText += text;
  return *this;
}

StringStream& StringStream::operator<<(const void* pointer) {
  return StreamHex(reinterpret_cast<uintptr_t>(pointer));
}

StringStream& StringStream::StreamHex(uint64_t number) {
  return *this << String::Formatted("%s%" PRIx64, mShowBase ? "0x" : "", number);
}

StringStream& hex(StringStream& stream) {
  stream.SetHex(true);
  return stream;
}

StringStream& dec(StringStream& stream) {
  stream.SetHex(false);
  return stream;
}

}  // namespace Dideze
