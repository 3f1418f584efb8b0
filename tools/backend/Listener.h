#pragma once

#include "middleware/backend/client/StreamManager.h"
#include "middleware/transport/udp/UDPTransport.h"

namespace Dideze {

/// One port of the back end, which owns it. Stations seek the same stream on each of its ports, so
/// each has a transport of its own.
class Listener {
 public:
  /// `handler` hears from the connections that `filter` admits. An empty filter admits all.
  Listener(EndPointEventHandler& handler, ConnectionManager::ConnectionFilter filter);

  /// False when the port is taken.
  bool Listen(uint16_t port);
  uint32_t GetConnectionCount() { return mManager.GetStream()->GetConnectionCount(); }

 private:
  class Manager : public StreamManager {
   public:
    Manager(RootTransport& transport, EndPointEventHandler& handler)
        : StreamManager(StreamType::BackEnd, &transport), mHandler(handler) {}

    void Receive(EndPoint* from, Buffer* message) override { mHandler.Receive(from, message); }
    void FaultDetection(EndPoint* lost, uint32_t why) override {
      mHandler.FaultDetection(lost, why);
    }
    void PeerDisconnected(EndPoint* gone) override { mHandler.PeerDisconnected(gone); }

   private:
    EndPointEventHandler& mHandler;
  };

  UDPTransport mTransport;
  Manager mManager;
};

}  // namespace Dideze
