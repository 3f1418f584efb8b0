#include "platform/net/Ipv4.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>

#include <cerrno>

namespace platform {
namespace {

uint32_t HostOrderAddress(const sockaddr* record) {
  return record ? ntohl(reinterpret_cast<const sockaddr_in*>(record)->sin_addr.s_addr) : 0;
}

}  // namespace

std::optional<uint32_t> ParseDottedAddress(const std::string& text) {
  in_addr parsed{};
  if (inet_pton(AF_INET, text.c_str(), &parsed) <= 0) return std::nullopt;
  return ntohl(parsed.s_addr);
}

std::string FormatDottedAddress(uint32_t address) {
  const in_addr record{htonl(address)};
  char text[INET_ADDRSTRLEN];
  return inet_ntop(AF_INET, &record, text, sizeof text);
}

std::optional<uint32_t> LookUpHost(const std::string& name) {
  const addrinfo hints{.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM};
  addrinfo* found = nullptr;
  if (getaddrinfo(name.c_str(), nullptr, &hints, &found) != 0) return std::nullopt;
  const uint32_t address = HostOrderAddress(found->ai_addr);
  freeaddrinfo(found);
  return address;
}

int ListNetworkInterfaces(std::vector<NetworkInterface>& interfaces) {
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return errno;
  for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
    const bool isIpv4 = entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET;
    if (!isIpv4 || !(entry->ifa_flags & IFF_UP)) continue;
    const bool broadcasts = entry->ifa_flags & IFF_BROADCAST;
    interfaces.push_back({.address = HostOrderAddress(entry->ifa_addr),
                          .mask = HostOrderAddress(entry->ifa_netmask),
                          .broadcast = broadcasts ? HostOrderAddress(entry->ifa_broadaddr) : 0,
                          .isLoopback = (entry->ifa_flags & IFF_LOOPBACK) != 0});
  }
  freeifaddrs(first);
  return 0;
}

}  // namespace platform
