#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Dideze {

/// An IPv4 address and port, as a plain value. Numbers are in host order unless named otherwise.
class InetAddress {
 public:
  static constexpr uint32_t kLoopback = 0x7F000001;
  static constexpr uint32_t kBroadcast = 0xFFFFFFFF;

  InetAddress() = default;
  InetAddress(uint32_t address, uint16_t port) : mAddress(address), mPort(port) {}
  InetAddress(std::string_view text, uint16_t port) : mPort(port) { SetAddress(text); }

  /// Takes a dotted address or a host name, whose look-up blocks. A text that is refused leaves the
  /// broadcast address.
  bool SetAddress(std::string_view text);
  /// The same for texts of others, who must not hold this machine up: it refuses host names.
  bool SetNumericAddress(std::string_view text);
  void SetAddress(uint32_t address) { mAddress = address; }
  void SetNetworkAddress(uint32_t networkOrderAddress);
  uint32_t GetAddress() const { return mAddress; }
  std::string GetAddressText() const;

  void SetPortNumber(uint16_t port) { mPort = port; }
  uint16_t GetPortNumber() const { return mPort; }

  /// "192.168.0.3:9104"
  std::string ToStr() const;

  /// The network-order address of a dotted text, or 0xFFFFFFFF.
  static uint32_t String2Address(std::string_view text);

  /// Signed, so addresses from 128.0.0.0 upwards sort first.
  int64_t GetKey() const { return static_cast<int64_t>(uint64_t{mAddress} << 32 | mPort); }
  bool operator==(const InetAddress&) const = default;
  std::strong_ordering operator<=>(const InetAddress& other) const {
    return GetKey() <=> other.GetKey();
  }

 private:
  bool Set(std::optional<uint32_t> address);

  uint32_t mAddress = 0;
  uint16_t mPort = 0;
};

class StringStream;
StringStream& operator<<(StringStream& stream, const InetAddress& address);

}  // namespace Dideze
