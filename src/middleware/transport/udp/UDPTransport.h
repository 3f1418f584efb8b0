#pragma once

#include <map>
#include <memory>

#include "middleware/base/Containers.h"
#include "middleware/base/diagnostics/ProfilingUnit.h"
#include "middleware/core/Core.h"
#include "middleware/core/Job.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/StationURL.h"
#include "middleware/transport/udp/QueuingSocket.h"
#include "middleware/transport/udp/Router.h"

namespace Dideze {

class ObjectThread;

/// The transport over UDP sockets. It is pumped at every dispatch of the scheduler or, when the
/// middleware uses threads, by a thread of its own. Owned by the Network.
class UDPTransport : public RootTransport {
 public:
  UDPTransport();
  ~UDPTransport() override;

  qResult Initialize() override;

  bool StartListen(uint16_t port, uint16_t* boundPort, bool publish, uint32_t socketType) override;
  bool StopListen(uint16_t port) override;
  bool StopListen() override;
  uint32_t GetNbListeningPorts() const override;

  bool Send(uint16_t localPort, StreamType type, uint8_t sourcePort, uint8_t destinationPort,
            PacketOut* packet, bool defer) override;
  qResult Send(const StationURL& to, Buffer* data) override;
  bool Receive(uint16_t localPort, Buffer* datagram, const InetAddress& from) override;

  Router* GetRouter() override { return &m_oRouter; }
  uint32_t GetPacketQueueSize() const override { return Packet::GetNbPackets(); }
  uint32_t GetEstimatedPacketQueueMemoryUsage() const override;

 private:
  void StartEventListener();
  void TransportJobMethod();
  void TransportThread();
  bool WaitForTraffic();

  QueuingSocket* GetSocket(uint16_t port) const;
  QueuingSocket* BindSocket(uint16_t port, uint32_t socketType);
  void Publish(uint16_t port);
  void Withdraw(uint16_t port);

  void QueueOutgoing(PacketOut* packet, uint16_t localPort);
  void ServiceIOCompletions();
  void CollectIncoming(QueuingSocket* socket);
  bool FillPacketQueueFromBuffer(QueuingSocket* socket, Buffer* datagram, const InetAddress& from);
  void Deliver();
  void DeliverIncoming();
  void DeliverOutgoing();
  /// False when the pass can go no further.
  bool DeliverNextDatagram();

  Core::Use mCore;
  IOCompletionNotifier m_oIOCompletionNotifier;
  std::map<uint16_t, std::unique_ptr<QueuingSocket>> m_oSockets;
  /// What the network lists for each published port.
  std::map<uint16_t, qList<StationURL>> m_oPublishedURLs;
  PacketQueue<PacketIn> m_oIncomingQueue{"UDP Incoming Queue Size"};
  PacketQueue<PacketOut> m_oOutgoingQueue{"UDP Outgoing Queue Size"};
  ProfilingUnit m_oTransportJobProfiling{"Transport Job", 1000};
  Router m_oRouter{this};
  Ref<Job> m_pTransportJob;
  std::atomic<bool> m_bStopThread = false;
  std::unique_ptr<ObjectThread> m_pTransportThread;
};

}  // namespace Dideze
