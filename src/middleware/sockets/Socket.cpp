#include "middleware/sockets/Socket.h"

#include "middleware/sockets/BerkeleySocketDriver.h"
#include "middleware/sockets/IOCompletionNotifier.h"

namespace Dideze {

SocketDriver* Socket::sSocketDriver = nullptr;
Socket::PortRange Socket::sPortSearchRange;

SocketDriver& Socket::GetDriver() {
  static BerkeleySocketDriver sBerkeleySocketDriver;
  return sSocketDriver ? *sSocketDriver : sBerkeleySocketDriver;
}

Socket::Socket(uint32_t type) : mType(type), mDriverSocket(GetDriver().Create()) {}

bool Socket::Open(bool datagram) {
  using enum SocketDriver::TrafficType;
  mDatagram = datagram;
  if (!mDriverSocket->Open(datagram ? Datagram : Stream)) return false;
  mState = State::Open;
  return true;
}

void Socket::Close() {
  if (!IsClosed()) mDriverSocket->Close();
  mState = State::Closed;
}

bool Socket::Bind(InetAddress* address) {
  const uint16_t wanted = address->GetPortNumber();
  const PortRange range = wanted != 0 ? PortRange{wanted, wanted} : sPortSearchRange;
  for (int port = range.first; port <= range.last; ++port) {
    if (!mDriverSocket->Bind(port)) continue;
    address->SetPortNumber(port);
    mAddress = *address;
    mState = State::Bound;
    return true;
  }
  return false;
}

bool Socket::Send(std::span<uint8_t> data, const InetAddress& to, IOCompletionContext* context) {
  *context = {
      .socket = this, .operation = IOCompletionContext::Operation::Send, .bytes = data, .peer = to};
  const SocketDriver::InetAddress peer{context->peer.GetAddress(), context->peer.GetPortNumber()};
  return ProcessDriverSocketResult(
      mDatagram ? mDriverSocket->SendTo(data, peer) : mDriverSocket->Send(data), context);
}

bool Socket::Recv(std::span<uint8_t> space, IOCompletionContext* context) {
  SocketDriver::InetAddress from;
  const auto transfer =
      mDatagram ? mDriverSocket->RecvFrom(space, from) : mDriverSocket->Recv(space);
  *context = {.socket = this,
              .operation = IOCompletionContext::Operation::Receive,
              .bytes = space,
              .peer = {from.address, from.port}};
  return ProcessDriverSocketResult(transfer, context);
}

bool Socket::ProcessDriverSocketResult(SocketDriver::Transfer transfer,
                                       IOCompletionContext* context) {
  using enum SocketDriver::Result;
  if (transfer.status == WouldBlock || transfer.status == InProgress) {
    context->state = IOCompletionContext::State::Pending;
    return true;
  }
  context->state = IOCompletionContext::State::Complete;
  context->operation = IOCompletionContext::Operation::None;
  context->byteCount = transfer.bytes;
  context->failed = transfer.status == Failed;
  return !context->failed;
}

}  // namespace Dideze
