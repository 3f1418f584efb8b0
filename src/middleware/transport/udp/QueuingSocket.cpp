#include "middleware/transport/udp/QueuingSocket.h"

#include <algorithm>

#include "middleware/base/ByteStream.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {

using enum TransportPerfCounterType;

QueuingSocket::QueuingSocket(IOCompletionNotifier* notifier, uint32_t type,
                             RootTransport* transport)
    : Socket(type),
      mNotifier(notifier),
      mTransport(transport),
      mSendContext(notifier->CreateIOCompletionContext()),
      mReceiveContext(notifier->CreateIOCompletionContext()),
      mOutgoingEmulator(transport->GetOutputEmulationDevice()),
      mIncomingEmulator(transport->GetInputEmulationDevice()) {}

QueuingSocket::~QueuingSocket() {
  mNotifier->DeleteIOCompletionContext(mSendContext);
  mNotifier->DeleteIOCompletionContext(mReceiveContext);
}

bool QueuingSocket::Listen(uint16_t port) {
  InetAddress address;
  address.SetPortNumber(port);
  if (!mSendContext || !mReceiveContext || !Open(true) || !Bind(&address)) return false;
  PostReceive();
  return true;
}

Ref<Buffer> QueuingSocket::CreateBufferFromPacketQueue(PacketQueue<PacketOut>* queue,
                                                       uint32_t mtu) {
  const Ref<PacketOut> head = queue->TakeHead();
  ByteStream datagram;
  head->Pack(&datagram);
  if (datagram.GetLength() > mtu) {
    _QLOG(EventLog::Warning, "Dropping a packet of %u bytes for %s, which exceeds the MTU of %u",
          datagram.GetLength(), head->GetPeerAddress().ToStr().c_str(), mtu);
    return {};
  }
  if (head->IsBundlable()) AppendFollowers(head, queue, mtu, &datagram);
  mTransport->GetPerfCounters().CountDatagram(PacketsSent, BitsSent, datagram.GetLength());
  return datagram.GetBuffer();
}

void QueuingSocket::AppendFollowers(Ref<PacketOut> last, PacketQueue<PacketOut>* queue,
                                    uint32_t mtu, ByteStream* datagram) {
  const auto follows = [&last](const Ref<PacketOut>& next) { return next->IsBundlableWith(*last); };
  auto next = queue->begin();
  while ((next = std::find_if(next, queue->end(), follows)) != queue->end()) {
    ByteStream packed;
    (*next)->Pack(&packed);
    if (datagram->GetLength() + packed.GetLength() > mtu) return;
    *datagram << *packed.GetBuffer();
    last = *next;
    next = queue->Dequeue(next);
  }
}

uint32_t QueuingSocket::FillPacketQueueFromBuffer(Buffer* datagram, const InetAddress& from,
                                                  PacketQueue<PacketIn>* queue) {
  mTransport->GetPerfCounters().CountDatagram(PacketsReceived, BitsReceived,
                                              datagram->GetContentSize());
  uint32_t count = 0;
  for (ByteStream in(datagram); in.GetRemaining() != 0; ++count) {
    auto packet = MakeRef<PacketIn>();
    packet->SetPeerAddress(from);
    packet->SetLocalPort(GetPort());
    if (!packet->Unpack(&in)) break;
    queue->Queue(std::move(packet));
  }
  return count;
}

bool QueuingSocket::Send(Datagram datagram) {
  if (datagram.buffer->GetContentSize() == 0) return false;
  mSendBuffer = std::move(datagram.buffer);
  const bool sent = Socket::Send(mSendBuffer->GetContent(), datagram.peer, mSendContext);
  // Nearly all are done at once, and what is next in the queue need not wait for another pass.
  CompleteSend();
  return sent;
}

bool QueuingSocket::Flush() {
  if (IsSending()) return false;
  std::optional<Datagram> due = mOutgoingEmulator.Dequeue();
  return due && Send(std::move(*due));
}

void QueuingSocket::CompleteSend() {
  if (mSendContext->state != IOCompletionContext::State::Complete) return;
  mSendContext->Reset();
  mSendBuffer.Reset();
}

std::optional<Datagram> QueuingSocket::CompleteBufferRecv() {
  if (mReceiveContext->state != IOCompletionContext::State::Complete) return std::nullopt;
  std::optional<Datagram> received;
  if (!mReceiveContext->failed && mReceiveContext->byteCount != 0) {
    mReceiveBuffer->SetContentSize(mReceiveContext->byteCount);
    received = Datagram{std::move(mReceiveBuffer), mReceiveContext->peer};
  }
  PostReceive();
  return received;
}

void QueuingSocket::PostReceive() {
  mReceiveBuffer = MakeRef<Buffer>(mTransport->GetMTU());
  Recv({mReceiveBuffer->GetContentPtr(), mReceiveBuffer->GetSize()}, mReceiveContext);
}

}  // namespace Dideze
