#include "middleware/transport/udp/UDPTransport.h"

#include <chrono>
#include <thread>

#include "middleware/base/diagnostics/Log.h"
#include "middleware/base/threads/ObjectThread.h"
#include "middleware/core/Scheduler.h"
#include "middleware/transport/Network.h"

namespace Dideze {
namespace {

constexpr uint32_t kBytesPerLivePacket = 1292;

/// How many datagrams one pass takes in. It holds the lock that the host's threads need too, and a
/// flood would keep it for seconds.
constexpr int kMaxCompletionsPerPass = 256;

qList<StationURL> LocalURLsWithPort(uint16_t port) {
  qList<StationURL> urls;
  Network::GetTransportAdapter()->GetLocalURLs(&urls);
  for (StationURL& url : urls) url.SetPortNumber(port);
  return urls;
}

/// Real time, even on a stepped clock: an idle thread must not move that.
void Rest(uint32_t ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

}  // namespace

UDPTransport::UDPTransport() = default;

UDPTransport::~UDPTransport() {
  m_bStopThread = true;
  m_pTransportThread.reset();
  ScopedCS lock(Network::GetLock());
  if (m_pTransportJob) {
    Scheduler::GetInstance()->UnregisterSpecialDispatchJob(m_pTransportJob.Get());
  }
  UDPTransport::StopListen();
}

qResult UDPTransport::Initialize() {
  ScopedCS lock(Network::GetLock());
  if (!m_pTransportJob && !m_pTransportThread) StartEventListener();
  return Result::kSuccess;
}

void UDPTransport::StartEventListener() {
  if (Core::s_bUsesThreads) {
    m_pTransportThread =
        std::make_unique<ObjectThread>("Transport Thread", [this] { TransportThread(); });
    m_pTransportThread->Launch();
  } else {
    m_pTransportJob =
        MakeRef<MethodCallJob<>>("UDPTransport::TransportJob", [this] { TransportJobMethod(); });
    Scheduler::GetInstance()->RegisterSpecialDispatchJob(m_pTransportJob);
  }
}

void UDPTransport::TransportJobMethod() {
  if (m_oSockets.empty()) return;
  ProfilingUnit::Scope timed(m_oTransportJobProfiling);
  // An emulated datagram falls due without any completion.
  if (GetInputEmulationDevice()->IsEnabled()) ServiceIOCompletions();
  Deliver();
  for (int count = 0;
       count < kMaxCompletionsPerPass && m_oIOCompletionNotifier.WaitForIOCompletion(0); ++count) {
    ServiceIOCompletions();
    Deliver();
  }
  // After a standstill, peers are judged silent only once what they sent meanwhile has been read.
  GetStreamManager()->DoWork();
}

void UDPTransport::TransportThread() {
  while (!m_bStopThread) {
    if (!WaitForTraffic()) Rest(s_uiIdleSleepTime);
    // The lock is only ever tried: its holder may be the destructor, waiting for this thread.
    ScopedCS lock(Network::GetLock(), std::try_to_lock);
    if (lock.IsEntered()) TransportJobMethod();
  }
}

bool UDPTransport::WaitForTraffic() {
  // Sockets come and go under the lock, so the wait is made of short looks between which it is
  // free.
  for (uint32_t waited = 0; waited < s_uiIOWaitTime && !m_bStopThread; ++waited) {
    Rest(1);
    ScopedCS lock(Network::GetLock(), std::try_to_lock);
    if (lock.IsEntered() && m_oIOCompletionNotifier.WaitForIOCompletion(0)) return true;
  }
  return false;
}

bool UDPTransport::StartListen(uint16_t port, uint16_t* boundPort, bool publish,
                               uint32_t socketType) {
  ScopedCS lock(Network::GetLock());
  if (port == 0 && !m_oSockets.empty() && m_oSockets.begin()->second->GetType() == socketType) {
    port = m_oSockets.begin()->first;
  }
  QueuingSocket* socket = GetSocket(port);
  if (socket) {
    socket->AddListener();
  } else {
    socket = BindSocket(port, socketType);
    if (!socket) {
      _QLOG(EventLog::Warning, "UDPTransport failed to listen to port %u", port);
      return false;
    }
  }
  if (publish) Publish(socket->GetPort());
  if (boundPort) *boundPort = socket->GetPort();
  return true;
}

// A port that is published again may have new URLs, since the machine may have changed networks.
void UDPTransport::Publish(uint16_t port) {
  const qList<StationURL> urls = LocalURLsWithPort(port);
  if (const auto known = m_oPublishedURLs.find(port);
      known == m_oPublishedURLs.end() || known->second != urls) {
    Withdraw(port);
    for (const StationURL& url : urls) Network::GetInstance()->AddLocalURL(url);
    m_oPublishedURLs[port] = urls;
  }
  SetPreferredLocalPort(port);
}

void UDPTransport::Withdraw(uint16_t port) {
  const auto published = m_oPublishedURLs.extract(port);
  if (!published) return;
  if (Network* network = Network::GetInstance()) {
    for (const StationURL& url : published.mapped()) network->RemoveLocalURL(url);
  }
  const bool wasPreferred = GetPreferredLocalPort() == port;
  if (wasPreferred && !m_oPublishedURLs.empty()) {
    SetPreferredLocalPort(m_oPublishedURLs.begin()->first);
  }
}

bool UDPTransport::StopListen(uint16_t port) {
  ScopedCS lock(Network::GetLock());
  QueuingSocket* socket = GetSocket(port);
  if (!socket) return false;
  if (socket->RemoveListener()) return true;

  m_oSockets.erase(port);
  Withdraw(port);
  return true;
}

bool UDPTransport::StopListen() {
  ScopedCS lock(Network::GetLock());
  while (!m_oSockets.empty()) UDPTransport::StopListen(m_oSockets.begin()->first);
  return true;
}

uint32_t UDPTransport::GetNbListeningPorts() const {
  ScopedCS lock(Network::GetLock());
  return m_oSockets.size();
}

QueuingSocket* UDPTransport::GetSocket(uint16_t port) const {
  const auto found = m_oSockets.find(port);
  return found != m_oSockets.end() ? found->second.get() : nullptr;
}

QueuingSocket* UDPTransport::BindSocket(uint16_t port, uint32_t socketType) {
  auto socket = std::make_unique<QueuingSocket>(&m_oIOCompletionNotifier, socketType, this);
  if (!socket->Listen(port)) return nullptr;
  const uint16_t boundPort = socket->GetPort();
  return m_oSockets.emplace(boundPort, std::move(socket)).first->second.get();
}

bool UDPTransport::Send(uint16_t localPort, StreamType type, uint8_t sourcePort,
                        uint8_t destinationPort, PacketOut* packet, bool defer) {
  ScopedCS lock(Network::GetLock());
  if (TranslateOutgoing(packet)) return true;
  packet->SetIOTime(Time::GetTime());
  packet->SetSourceVirtualPort({type, sourcePort});
  packet->SetDestinationVirtualPort({type, destinationPort});
  QueueOutgoing(packet, localPort);
  if (!defer) DeliverOutgoing();
  return true;
}

qResult UDPTransport::Send(const StationURL& to, Buffer* data) {
  if (!to.IsValid() || to.GetURLType() != StationURL::URLType::UDP) return Result::kInvalidURL;
  if (!data) return Result::kInvalidArgument;
  ScopedCS lock(Network::GetLock());
  const auto packet = MakeRef<PacketOut>(nullptr, PacketType::Raw, 0, data);
  packet->SetPeerAddress(to.GetInetAddress());
  QueueOutgoing(packet.Get(), GetPreferredLocalPort());
  return Result::kSuccess;
}

void UDPTransport::QueueOutgoing(PacketOut* packet, uint16_t localPort) {
  packet->SetLocalPort(localPort);
  m_oOutgoingQueue.Queue(packet);
  packet->Trace(TraceLog::kTraffic);
}

bool UDPTransport::Receive(uint16_t localPort, Buffer* datagram, const InetAddress& from) {
  ScopedCS lock(Network::GetLock());
  QueuingSocket* socket = GetSocket(localPort);
  return socket && FillPacketQueueFromBuffer(socket, datagram, from);
}

uint32_t UDPTransport::GetEstimatedPacketQueueMemoryUsage() const {
  return GetPacketQueueSize() * kBytesPerLivePacket;
}

void UDPTransport::ServiceIOCompletions() {
  // No stream is called from here, since its handler might close a socket.
  for (const auto& [port, socket] : m_oSockets) {
    socket->CompleteSend();
    CollectIncoming(socket.get());
  }
}

void UDPTransport::CollectIncoming(QueuingSocket* socket) {
  std::optional<Datagram> received = socket->CompleteBufferRecv();
  if (!GetInputEmulationDevice()->IsEnabled()) {
    if (received) FillPacketQueueFromBuffer(socket, received->buffer.Get(), received->peer);
    return;
  }
  NetworkEmulator& emulator = socket->GetIncomingEmulator();
  if (received) emulator.Queue(std::move(*received));
  while (const std::optional<Datagram> due = emulator.Dequeue()) {
    FillPacketQueueFromBuffer(socket, due->buffer.Get(), due->peer);
  }
}

bool UDPTransport::FillPacketQueueFromBuffer(QueuingSocket* socket, Buffer* datagram,
                                             const InetAddress& from) {
  return socket->FillPacketQueueFromBuffer(datagram, from, &m_oIncomingQueue) != 0 ||
         !RejectPacket(datagram, from);
}

void UDPTransport::Deliver() {
  DeliverIncoming();
  DeliverOutgoing();
}

void UDPTransport::DeliverIncoming() {
  while (!m_oIncomingQueue.IsEmpty()) {
    const Ref<PacketIn> packet = m_oIncomingQueue.TakeHead();
    packet->SetIOTime(Time::GetTime());
    GetStreamManager()->DemuxIncomingPacket(packet.Get());
  }
}

void UDPTransport::DeliverOutgoing() {
  while (!m_oOutgoingQueue.IsEmpty() && DeliverNextDatagram()) {
  }
  if (!GetOutputEmulationDevice()->IsEnabled()) return;
  for (const auto& [port, socket] : m_oSockets) {
    while (socket->Flush()) {
    }
  }
}

bool UDPTransport::DeliverNextDatagram() {
  const PacketOut& head = m_oOutgoingQueue.Head();
  QueuingSocket* socket = GetSocket(head.GetLocalPort());
  if (!socket) {
    m_oOutgoingQueue.TakeHead();
    return true;
  }
  const bool emulated = GetOutputEmulationDevice()->IsEnabled();
  if ((!emulated && socket->IsSending()) || !head.ReadyToSend()) return false;

  const InetAddress peer = head.GetPeerAddress();
  Ref<Buffer> buffer =
      socket->CreateBufferFromPacketQueue(&m_oOutgoingQueue, m_oRouter.GetMTU(peer));
  if (!buffer) return true;
  if (m_oRouter.ShouldRoute(peer)) return m_oRouter.RouteMessage(*buffer, peer, socket->GetPort());
  if (emulated) {
    socket->Queue({std::move(buffer), peer});
  } else {
    // A datagram that fails is gone, and does not hold up the next.
    socket->Send({std::move(buffer), peer});
  }
  return true;
}

}  // namespace Dideze
