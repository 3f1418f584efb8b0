#pragma once

#include <map>

#include "middleware/transport/StreamType.h"

namespace Dideze {

class Packet;
class RootTransport;
class Stream;

/// Hands each incoming packet to the stream of its destination virtual port. Part of the root
/// transport; it does not own the streams. Safe on any thread.
class TransportStreamManager {
 public:
  explicit TransportStreamManager(RootTransport* transport) : mTransport(transport) {}

  /// Port 0 takes the highest free one. `boundPort` may be null.
  bool RegisterStream(Stream* stream, uint8_t port, uint8_t* boundPort = nullptr);
  bool UnregisterStream(StreamType type, uint8_t port);
  Stream* GetStream(VirtualPort port) const;

  void DemuxIncomingPacket(Packet* packet);
  /// Runs the streams' periodic work, in the order of their virtual ports.
  void DoWork();

 private:
  uint8_t FindFreePort(StreamType type) const;

  RootTransport* mTransport;
  std::map<VirtualPort, Stream*> mStreams;
};

}  // namespace Dideze
