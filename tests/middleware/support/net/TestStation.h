#pragma once

#include "middleware/rudp/RUDPStream.h"
#include "middleware/support/MiddlewareTest.h"
#include "middleware/transport/ConnectionManager.h"

namespace Dideze {

/// One side of a connection: a free UDP port, a reliable stream on it, and a manager that accepts
/// everyone. It records what its end points report. Several share the process's transport.
class TestStation : public EndPointEventHandler {
 public:
  explicit TestStation(StreamType type = StreamType::Replication, bool directConnect = true,
                       bool routing = false);
  ~TestStation() override;

  /// On the loopback address.
  InetAddress Address() const { return {InetAddress::kLoopback, mPort}; }
  StationURL URL() const;

  void Receive(EndPoint* endPoint, Buffer* message) override;
  void FaultDetection(EndPoint*, uint32_t reason) override { faults.push_back(reason); }
  void PeerDisconnected(EndPoint*) override { ++disconnections; }

  RUDPStream stream;
  ConnectionManager manager;

  /// Guarded by the network lock.
  EndPoint* lastPeer = nullptr;  ///< The end point last accepted or heard from.
  std::vector<Bytes> received;
  std::vector<uint32_t> faults;
  int disconnections = 0;

 private:
  uint16_t mPort = 0;
};

}  // namespace Dideze
