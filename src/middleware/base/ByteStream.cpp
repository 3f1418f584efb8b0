#include "middleware/base/ByteStream.h"

#include <algorithm>

#include "middleware/base/StringConversion.h"
#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

void ByteStream::Clear() {
  mBuffer->Clear();
  mPosition = 0;
  mError = false;
}

bool ByteStream::SetLength(uint32_t length) {
  if (length > mBuffer->GetSize()) return false;
  mBuffer->SetContentSize(length);
  return true;
}

bool ByteStream::SetPosition(uint32_t position) {
  if (position > GetLength()) return false;
  mPosition = position;
  return true;
}

bool ByteStream::ValidateBufferLimit(uint32_t length) {
  if (length <= GetRemaining()) return true;
  mError = true;
  _QLOG(EventLog::Error,
        "ByteStream limit is exceeded by request of %u bytes. Length:%u Position: %u", length,
        GetLength(), mPosition);
  return false;
}

bool ByteStream::ExtractRaw(void* destination, uint32_t length) {
  const bool whole = ValidateBufferLimit(length);
  const std::span<const uint8_t> read = ExtractView(whole ? length : GetRemaining());
  uint8_t* rest = std::ranges::copy(read, static_cast<uint8_t*>(destination)).out;
  std::fill_n(rest, length - read.size(), 0);
  return whole;
}

std::span<const uint8_t> ByteStream::ExtractView(uint32_t length) {
  if (length == 0 || !ValidateBufferLimit(length)) return {};
  mPosition += length;
  return mBuffer->GetContent().subspan(mPosition - length, length);
}

bool ByteStream::Extract(bool* value) {
  uint8_t byte = 0;
  const bool whole = Extract(&byte);
  *value = byte != 0;
  return whole;
}

bool ByteStream::Extract(Time* time) {
  uint64_t millis = 0;
  if (!Extract(&millis)) return false;
  *time = Time(millis);
  return true;
}

bool ByteStream::AppendString(const String& text, uint32_t bufferSize) {
  if (text.IsNull()) return false;
  if (text.GetLength() >= std::min(bufferSize, kMaxStringSize)) {
    mError = true;
    return false;
  }
  const auto count = static_cast<uint16_t>(text.GetLength() + 1);
  Append(count);
  AppendRaw(text.CStr(), count);
  return true;
}

bool ByteStream::ExtractString(String* text, uint32_t maxLength) {
  const auto count = Get<uint16_t>();
  if (count == 0) return false;

  std::string bytes(count, '\0');
  const bool whole = ExtractRaw(bytes.data(), count);
  // The last byte stands for the terminator, whatever the sender put there.
  *text = StringConversion::Char8_2T(bytes, std::min<uint32_t>(count, maxLength));
  if (count > maxLength) mError = true;
  return whole && count <= maxLength;
}

ByteStream& ByteStream::operator<<(const Buffer& buffer) {
  *mBuffer += buffer;
  return *this;
}

}  // namespace Dideze
