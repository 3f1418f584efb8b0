#include "middleware/sockets/InetAddress.h"

#include <bit>

#include "middleware/base/StringStream.h"
#include "middleware/base/diagnostics/BadEvents.h"
#include "middleware/base/diagnostics/Log.h"
#include "platform/net/Ipv4.h"

namespace Dideze {
namespace {

constexpr size_t kMaxHostNameLength = 255;

/// Between host and network order, in either direction.
uint32_t SwapOrder(uint32_t address) {
  return std::endian::native == std::endian::big ? address : __builtin_bswap32(address);
}

std::optional<uint32_t> Resolve(std::string_view text) {
  if (text == "localhost") return InetAddress::kLoopback;
  if (text.size() > kMaxHostNameLength) return std::nullopt;
  const std::string name(text);
  if (const auto dotted = platform::ParseDottedAddress(name)) return dotted;

  _QLOG(EventLog::Warning, "Inet Address \"%s\" requires a lookup", name.c_str());
  BadEvents::Signal(BadEvents::AddressLookup);
  return platform::LookUpHost(name);
}

}  // namespace

bool InetAddress::SetAddress(std::string_view text) {
  const std::optional<uint32_t> address = Resolve(text);
  mAddress = address.value_or(kBroadcast);
  return address.has_value();
}

void InetAddress::SetNetworkAddress(uint32_t networkOrderAddress) {
  mAddress = SwapOrder(networkOrderAddress);
}

std::string InetAddress::GetAddressText() const { return platform::FormatDottedAddress(mAddress); }

std::string InetAddress::ToStr() const { return GetAddressText() + ':' + std::to_string(mPort); }

uint32_t InetAddress::String2Address(std::string_view text) {
  return SwapOrder(platform::ParseDottedAddress(std::string(text)).value_or(kBroadcast));
}

StringStream& operator<<(StringStream& stream, const InetAddress& address) {
  return stream << address.ToStr();
}

}  // namespace Dideze
