#pragma once

#include <compare>
#include <cstdint>

namespace Dideze {

/// What a stream carries. The numbers are on the wire; 0, 2 and 4 are valid but have no use.
enum class StreamType : uint32_t {
  Replication = 1,
  BackEnd = 3,
  NATTraversal = 5,
  SessionDiscovery = 6,
  NATEcho = 7,
  Routing = 8,
};

constexpr bool IsValidStreamType(StreamType type) { return type <= StreamType::Routing; }

/// Names a stream within a station, in one byte: its type above, its port below.
class VirtualPort {
 public:
  static constexpr uint8_t kMaxPort = 15;

  constexpr VirtualPort() = default;
  constexpr explicit VirtualPort(uint8_t byte) : mByte(byte) {}
  constexpr VirtualPort(StreamType type, uint8_t port)
      : mByte(static_cast<uint32_t>(type) << 4 | (port & kMaxPort)) {}

  constexpr StreamType GetStreamType() const { return static_cast<StreamType>(mByte >> 4); }
  constexpr uint8_t GetPortNumber() const { return mByte & kMaxPort; }
  constexpr uint8_t GetByte() const { return mByte; }

  constexpr auto operator<=>(const VirtualPort&) const = default;

 private:
  uint8_t mByte = 0;
};

}  // namespace Dideze
