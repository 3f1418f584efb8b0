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

std::optional<uint32_t> Parse(std::string_view text) {
  if (text == "localhost") return InetAddress::kLoopback;
  return platform::ParseDottedAddress(std::string(text));
}

std::optional<uint32_t> LookUp(std::string_view text) {
  if (text.size() > kMaxHostNameLength) return std::nullopt;
  const std::string name(text);
  _QLOG(EventLog::Warning, "Inet Address \"%s\" requires a lookup", name.c_str());
  BadEvents::Signal(BadEvents::AddressLookup);
  return platform::LookUpHost(name);
}

}  // namespace

bool InetAddress::SetAddress(std::string_view text) {
  return SetNumericAddress(text) || Set(LookUp(text));
}

bool InetAddress::SetNumericAddress(std::string_view text) { return Set(Parse(text)); }

bool InetAddress::Set(std::optional<uint32_t> address) {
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
