#include "middleware/session/discovery/SessionDescription.h"

#include "middleware/base/ByteStream.h"

namespace Dideze {
namespace {

constexpr uint8_t kDescriptionVersion = 1;
constexpr uint32_t kMaxAttributeLength = 127;

void AddString(ByteStream* stream, const String& text) {
  if (text.IsNull()) {
    *stream << uint16_t{0};
  } else {
    stream->AppendString(text);
  }
}

String ExtractString(ByteStream* stream) {
  const std::span<const uint8_t> bytes = stream->ExtractView(stream->Get<uint16_t>());
  return std::string(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
}

}  // namespace

bool SessionDescription::SetAttribute(const String& name, const String& value) {
  const auto fits = [](const String& text, char delimiter) {
    return !text.IsNull() && text.GetLength() <= kMaxAttributeLength &&
           text.Str().find(delimiter) == std::string::npos;
  };
  if (!fits(name, '=') || !fits(value, '|')) return false;
  mAttributes[name] = value;
  return true;
}

String SessionDescription::StreamAttributesOut() const {
  std::string text;
  for (const auto& [name, value] : mAttributes) text += name.Str() + '=' + value.Str() + '|';
  return text.substr(0, kAttributeTextSize - 1);
}

void SessionDescription::StreamAttributesIn(std::string_view text) {
  mAttributes.clear();
  for (;;) {
    const size_t equals = text.find('=');
    const size_t bar = text.find('|', equals);
    if (bar == std::string_view::npos) return;
    SetAttribute(String(text.substr(0, equals)), String(text.substr(equals + 1, bar - equals - 1)));
    text.remove_prefix(bar + 1);
  }
}

void SessionDescription::AddSourceTo(ByteStream* stream) const {
  *stream << kDescriptionVersion;
  AddString(stream, applicationTitle);
  AddString(stream, sessionName);
  *stream << version << build << reserved << sessionID;
  AddString(stream, discoveryType);
  AddString(stream, discoveryContext);
  AddString(stream, stationURL);
  stream->AppendString(StreamAttributesOut());
}

bool SessionDescription::ExtractFrom(ByteStream* stream) {
  if (stream->Get<uint8_t>() != kDescriptionVersion) return false;
  applicationTitle = ExtractString(stream);
  sessionName = ExtractString(stream);
  *stream >> version >> build >> reserved >> sessionID;
  discoveryType = ExtractString(stream);
  discoveryContext = ExtractString(stream);
  stationURL = ExtractString(stream);
  String attributes;
  stream->ExtractString(&attributes, kAttributeTextSize);
  StreamAttributesIn(attributes);
  return !stream->HasError();
}

}  // namespace Dideze
