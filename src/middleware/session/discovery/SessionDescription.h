#pragma once

#include <map>

#include "middleware/base/String.h"

namespace Dideze {

class ByteStream;

/// What those who look for a session are told about it. A value.
class SessionDescription {
 public:
  /// The room for the text of all attributes, with its terminator.
  static constexpr uint32_t kAttributeTextSize = 1024;

  /// Refuses a name or value of more than 127 characters, a name with "=" and a value with "|".
  bool SetAttribute(const String& name, const String& value);
  const std::map<String, String>& GetAttributes() const { return mAttributes; }
  /// "map=7|mode=2|", cut to fit kAttributeTextSize.
  String StreamAttributesOut() const;
  /// Replaces the attributes by the whole and valid pairs of such a text.
  void StreamAttributesIn(std::string_view text);

  void AddSourceTo(ByteStream* stream) const;
  /// False for a description that is cut short or of another version.
  bool ExtractFrom(ByteStream* stream);

  /// The name of the mechanism that found or publishes the session, and a text of its own.
  String discoveryType;
  String discoveryContext;
  String applicationTitle;
  String sessionName;
  uint32_t sessionID = 0;
  /// The session master's.
  String stationURL;
  uint32_t version = 0;
  uint32_t build = 0;
  uint32_t reserved = 0;
  /// On the local description: to be called, under the system lock, by whoever has changed it.
  void (*updateCallback)() = nullptr;

 private:
  std::map<String, String> mAttributes;
};

}  // namespace Dideze
