#include "middleware/rmc/Codec.h"

#include "middleware/base/StringConversion.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Core.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {
namespace {

bool ConnectionUsesUtf8() { return Core::s_oConnectionEncoding.GetValue() == String::kUtf8; }
bool HostUsesUtf8() { return String::s_uiDefaultStringEncoding == String::kUtf8; }

std::string Transcode(std::string_view text, bool fromUtf8, bool toUtf8) {
  if (fromUtf8 == toUtf8) return std::string(text);
  return toUtf8 ? StringConversion::TToUtf8(text) : StringConversion::Utf8ToT(text);
}

/// A text takes as many bytes on the wire as its conversion could have needed; zeros fill the rest.
std::string WireBytesOf(const String& text) {
  if (ConnectionUsesUtf8() && !HostUsesUtf8()) {
    StringConverter converter;
    converter.Encode(text);
    return {converter.GetBuffer(), std::min(converter.GetBufferSize(), ByteStream::kMaxStringSize)};
  }
  std::string bytes = Transcode(text, HostUsesUtf8(), ConnectionUsesUtf8());
  bytes.resize(text.GetLength() + 1);
  return bytes;
}

}  // namespace

void Codec<String>::Add(Message& message, const String& text) {
  if (text.IsNull()) return message.Append(uint16_t{0});
  const std::string bytes = WireBytesOf(text);
  // The count of an overlong text wraps, and the text is cut to match.
  const auto count = static_cast<uint16_t>(bytes.size());
  message.Append(count);
  message.AppendRaw(bytes.data(), count);
}

void Codec<String>::Extract(Message& message, String& text) {
  const std::span<const uint8_t> bytes = message.ExtractView(message.Get<uint16_t>());
  if (bytes.empty()) return;
  const std::string received(bytes.begin(), std::ranges::find(bytes, 0));
  text = Transcode(received, ConnectionUsesUtf8(), HostUsesUtf8());
}

void Codec<StationURL>::Add(Message& message, const StationURL& url) {
  AddValues(message, String(url.GetURL()));
}

void Codec<StationURL>::Extract(Message& message, StationURL& url) {
  if (String text; ExtractValues(message, text)) url.SetURL(text);
}

void Codec<qBuffer>::Add(Message& message, const qBuffer& bytes) {
  if (bytes.size() > UINT16_MAX) {
    _QLOG(EventLog::Error, "The size of a qBuffer must not exceed 16 bits");
    return message.SetError();
  }
  message.Append(static_cast<uint16_t>(bytes.size()));
  message.AppendRaw(bytes.data(), bytes.size());
}

void Codec<qBuffer>::Extract(Message& message, qBuffer& bytes) {
  bytes.push_back(message.ExtractView(message.Get<uint16_t>()));
}

void Codec<Buffer>::Add(Message& message, const Buffer& buffer) {
  message << buffer.GetContentSize() << buffer;
}

void Codec<Buffer>::Extract(Message& message, Buffer& buffer) {
  buffer.AppendData(message.ExtractView(message.Get<uint32_t>()));
}

void BufferTail::Extract(Message& message) {
  bytes.Clear();
  bytes.AppendData(message.ExtractView(message.GetRemaining()));
}

}  // namespace Dideze
