#include "middleware/transport/TransportStreamManager.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/transport/Network.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/Stream.h"
#include "middleware/transport/packet/Packet.h"

namespace Dideze {

bool TransportStreamManager::RegisterStream(Stream* stream, uint8_t port, uint8_t* boundPort) {
  ScopedCS lock(Network::GetLock());
  if (port == 0) port = FindFreePort(stream->GetType());
  if (port == 0) {
    _QLOG(EventLog::Error,
          "There are no more streams available.  The limit of 16 streams per process has been "
          "reached");
    return false;
  }
  if (!mStreams.emplace(VirtualPort(stream->GetType(), port), stream).second) return false;
  if (boundPort) *boundPort = port;
  return true;
}

bool TransportStreamManager::UnregisterStream(StreamType type, uint8_t port) {
  ScopedCS lock(Network::GetLock());
  return mStreams.erase({type, port}) != 0;
}

Stream* TransportStreamManager::GetStream(VirtualPort port) const {
  ScopedCS lock(Network::GetLock());
  const auto found = mStreams.find(port);
  return found != mStreams.end() ? found->second : nullptr;
}

void TransportStreamManager::DemuxIncomingPacket(Packet* packet) {
  ScopedCS lock(Network::GetLock());
  Stream* stream = GetStream(packet->GetDestinationVirtualPort());
  if (!stream) return;
  packet->Trace(TraceLog::kTraffic);
  const uint8_t sourcePort = packet->GetSourceVirtualPort().GetPortNumber();
  if (!stream->ReceiveIncomingPacket(packet->GetLocalPort(), sourcePort, packet)) {
    mTransport->RejectPacket(packet->GetPayload(), packet->GetPeerAddress());
  }
}

void TransportStreamManager::DoWork() {
  ScopedCS lock(Network::GetLock());
  // A stream's callbacks may register and unregister others, so no iterator is kept across them.
  for (auto next = mStreams.begin(); next != mStreams.end();) {
    const auto [port, stream] = *next;
    stream->DoWork();
    next = mStreams.upper_bound(port);
  }
}

uint8_t TransportStreamManager::FindFreePort(StreamType type) const {
  uint8_t port = VirtualPort::kMaxPort;
  while (port != 0 && mStreams.contains({type, port})) --port;
  return port;
}

}  // namespace Dideze
