#include "middleware/transport/TransportAdapter.h"

#include "middleware/core/CallContext.h"
#include "middleware/sockets/InterfaceTable.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {

bool TransportAdapter::GetLocalURLs(qList<StationURL>* urls) {
  InterfaceTable interfaces;
  if (!interfaces.Query() || interfaces.GetNbInterface() == 0) return false;
  for (const InterfaceInfo& info : interfaces) {
    if (info.flags & InterfaceInfo::kLoopbackFlag) continue;
    urls->emplace_back(InetAddress(info.address, 0));
  }
  if (urls->empty()) urls->emplace_back(InetAddress(interfaces[0].address, 0));
  return true;
}

void TransportAdapter::ResolveAddress(CallContext* context, StationURL* /*url*/) {
  if (context->InitiateCall()) context->SignalSuccess();
}

void TransportAdapter::SortAndFilterTargetURLs(const qList<StationURL>& local,
                                               qList<StationURL>* target) {
  StationContactInfo peer(*target);
  StationContactInfo(local).SortAndFilterTarget(peer);
  *target = peer.GetURLs();
}

}  // namespace Dideze
