#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "middleware/sockets/InetAddress.h"
#include "middleware/transport/StreamType.h"
#include "middleware/transport/TransportResult.h"

namespace Dideze {

/// One way of reaching a station, such as "rudp:/address=10.0.0.2;port=9103;sid=1". A value.
///
/// The text is parsed when a field is first touched, which may look up a host name, and is written
/// anew when it is asked for after a change. Even the const operations therefore alter the object:
/// two threads must not share one without a lock.
class StationURL {
 public:
  enum class URLType : uint32_t { None, RUDP, RUDPS, UDP };

  /// Bits of the "type" parameter.
  static constexpr uint32_t kBehindNAT = 1;
  static constexpr uint32_t kPublic = 2;

  /// "rudp:/"
  StationURL() = default;
  explicit StationURL(std::string_view text) { SetURL(text); }
  explicit StationURL(const InetAddress& address) { SetInetAddress(address); }

  void SetURL(std::string_view text);
  const std::string& GetURL() const;

  /// A text that does not parse is kept as given, and stays invalid until something is set.
  bool IsValid() const { return Read().valid; }

  URLType GetURLType() const { return Read().urlType; }
  void SetURLType(URLType type) { Edit().urlType = type; }
  /// The name before ":/" in the current text.
  qResult GetScheme(std::string* scheme) const;

  /// The dotted address, or nothing when it is 0.
  std::string GetAddress() const;
  bool SetAddress(std::string_view text) { return Edit().address.SetAddress(text); }
  const InetAddress& GetInetAddress() const { return Read().address; }
  void SetInetAddress(const InetAddress& address) { Edit().address = address; }
  uint16_t GetPortNumber() const { return Read().address.GetPortNumber(); }
  void SetPortNumber(uint16_t port) { Edit().address.SetPortNumber(port); }

  StreamType GetStreamType() const { return static_cast<StreamType>(GetParamValue("stream")); }
  void SetStreamType(StreamType type) { SetParamValue("stream", static_cast<uint32_t>(type)); }
  uint8_t GetStreamID() const { return GetParamValue("sid"); }
  void SetStreamID(uint8_t id) { SetParamValue("sid", id); }
  uint32_t GetPrincipalID() const { return GetParamValue("PID"); }
  void SetPrincipalID(uint32_t id) { SetParamValue("PID", id); }
  uint32_t GetConnectionID() const { return GetParamValue("CID"); }
  void SetConnectionID(uint32_t id) { SetParamValue("CID", id); }
  uint32_t GetBackEndConnectionID() const { return GetParamValue("BECID"); }
  void SetBackEndConnectionID(uint32_t id) { SetParamValue("BECID", id); }
  uint32_t GetType() const { return GetParamValue("type"); }
  bool IsPublic() const { return GetType() & kPublic; }

  /// Stores a text parameter, before the "#" or after it.
  void Set(std::string_view key, std::string_view value, bool inFragment);
  void SetParamValue(std::string_view key, uint32_t value);
  /// Reading a text parameter as a number moves it behind the text ones, and so changes the URL's
  /// text. Peers compare that text, so they all rely on this.
  uint32_t GetParamValue(std::string_view key, uint32_t defaultValue = 0) const;

  bool operator==(const StationURL& other) const { return GetURL() == other.GetURL(); }

 private:
  template <typename Value>
  using ParamMap = std::map<std::string, Value, std::less<>>;

  struct Fields {
    bool Parse(std::string_view text);
    bool ParseParams(std::string_view text, bool inFragment);
    bool ParseParam(std::string_view text, bool inFragment);
    std::string Format() const;

    InetAddress address;
    URLType urlType = URLType::RUDP;
    ParamMap<uint32_t> numericParams;
    ParamMap<std::string> params;
    ParamMap<std::string> fragmentParams;
    bool valid = true;
  };

  Fields& Read() const;
  Fields& Edit();

  // At least one of the two is present; where both are, they agree.
  mutable std::optional<Fields> mFields = Fields{.valid = true};
  mutable std::optional<std::string> mText;
};

class StringStream;
StringStream& operator<<(StringStream& stream, const StationURL& url);

}  // namespace Dideze
