#pragma once

#include "middleware/transport/Stream.h"

namespace Dideze {

class Buffer;
class RootTransport;
class StationURL;

/// A stream without connections: each message is one packet that nobody acknowledges. It is
/// registered for its whole life, so its owner builds and destroys it under the network lock. On a
/// virtual port that is taken it only sends.
class HighLevelStream : public Stream {
 public:
  /// A null transport stands for the network's.
  HighLevelStream(Type type, uint8_t port, RootTransport* transport);
  ~HighLevelStream() override;

  /// Local port 0 stands for the transport's preferred one.
  void Send(const StationURL& to, Buffer* payload, uint16_t localPort);

  bool ReceiveIncomingPacket(uint16_t localPort, uint8_t sourcePort, Packet* packet) override;
  void DoWork() override {}

 protected:
  virtual void ReceiveIncomingMsg(const StationURL& from, Buffer* payload, uint16_t localPort) = 0;

 private:
  RootTransport* mTransport;
  uint8_t mPort;
  bool mRegistered = false;
};

}  // namespace Dideze
