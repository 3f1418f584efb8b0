#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

/// IPv4 addresses, names and interfaces. Every address and port here is in host byte order.
namespace platform {

/// To listen on, it stands for all the addresses of the machine.
inline constexpr uint32_t kAnyAddress = 0;

struct SocketAddress {
  uint32_t address = 0;
  uint16_t port = 0;

  auto operator<=>(const SocketAddress&) const = default;
};

struct NetworkInterface {
  uint32_t address = 0;
  uint32_t mask = 0;
  uint32_t broadcast = 0;
  bool isLoopback = false;
};

/// Accepts four decimal parts and nothing else; never asks a name server.
std::optional<uint32_t> ParseDottedAddress(const std::string& text);
std::string FormatDottedAddress(uint32_t address);

/// The first address of a host. Blocks for as long as the name server takes.
std::optional<uint32_t> LookUpHost(const std::string& name);

/// Appends the interfaces that are up. Returns 0, or the system's error number.
int ListNetworkInterfaces(std::vector<NetworkInterface>& interfaces);

}  // namespace platform
