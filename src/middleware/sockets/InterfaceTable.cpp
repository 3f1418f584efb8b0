#include "middleware/sockets/InterfaceTable.h"

#include "middleware/base/diagnostics/Log.h"
#include "platform/net/Ipv4.h"

namespace Dideze {

bool InterfaceTable::Query() {
  mInterfaces.clear();
  std::vector<platform::NetworkInterface> found;
  if (const int error = platform::ListNetworkInterfaces(found)) {
    _QLOG(EventLog::Error, "InterfaceTable::Query (get addr table) failed with error=%d", error);
    return false;
  }
  for (const platform::NetworkInterface& entry : found) {
    mInterfaces.push_back({.address = entry.address,
                           .broadcastAddress = entry.broadcast,
                           .mask = entry.mask,
                           .flags = entry.isLoopback ? InterfaceInfo::kLoopbackFlag : 0});
  }
  return true;
}

}  // namespace Dideze
