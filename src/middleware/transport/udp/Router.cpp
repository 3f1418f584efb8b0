#include "middleware/transport/udp/Router.h"

#include "middleware/base/ByteStream.h"
#include "middleware/transport/Network.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

using enum TransportPerfCounterType;

/// No routing payload of this size or less holds a packet.
constexpr uint32_t kTooShort = 12;
/// What a datagram gains on its longer leg: a Data header, the routing header and a checksum.
constexpr uint32_t kRoutingOverhead = 11 + 6 + 1;

template <class Key, class Value>
std::optional<Value> Lookup(const std::map<Key, Value>& map, const Key& key) {
  const auto found = map.find(key);
  return found != map.end() ? std::optional(found->second) : std::nullopt;
}

}  // namespace

bool RoutingTable::Add(const InetAddress& destination, const InetAddress& nextHop, bool replace) {
  if (nextHop.GetAddress() == 0 || nextHop == destination) return false;
  if (!replace && mNextHops.contains(destination)) return false;
  mNextHops[destination] = nextHop;
  return true;
}

std::optional<InetAddress> RoutingTable::Find(const InetAddress& destination) const {
  return Lookup(mNextHops, destination);
}

void RoutingAddressResolver::AddMapping(uint16_t id, const InetAddress& real) {
  mAddresses[id] = real;
  mIDs[real] = id;
}

std::optional<uint16_t> RoutingAddressResolver::ResolveToID(const InetAddress& real) const {
  return Lookup(mIDs, real);
}

std::optional<InetAddress> RoutingAddressResolver::ResolveToAddress(uint16_t id) const {
  return Lookup(mAddresses, id);
}

Ref<PacketOut> RoutingStream::BuildRoutingPacket(const Buffer& datagram, PacketType type,
                                                 const InetAddress& named) {
  ByteStream payload;
  payload << named.GetAddress() << named.GetPortNumber() << datagram;
  return MakeRef<PacketOut>(nullptr, type, 0, payload.GetBuffer());
}

bool RoutingStream::Send(PacketType type, const InetAddress& named, const Buffer& datagram,
                         const InetAddress& nextHop, uint16_t localPort) {
  const Ref<PacketOut> packet = BuildRoutingPacket(datagram, type, named);
  packet->SetPeerAddress(nextHop);
  // A Route packet is made while the transport is in the middle of delivering its queue.
  const bool defer = type == PacketType::Route;
  return mTransport->Send(localPort, GetType(), kPort, kPort, packet.Get(), defer);
}

bool RoutingStream::ReceiveIncomingPacket(uint16_t localPort, uint8_t /*sourcePort*/,
                                          Packet* packet) {
  if (!packet->GetPayload() || packet->GetPayload()->GetContentSize() <= kTooShort) return false;
  ByteStream in(packet->GetPayload());
  InetAddress named;
  named.SetAddress(in.Get<uint32_t>());
  named.SetPortNumber(in.Get<uint16_t>());
  Buffer datagram(in.ExtractView(in.GetRemaining()));

  return packet->GetType() == PacketType::Data
             ? Unwrap(localPort, &datagram, named, packet->GetPeerAddress())
             : Forward(localPort, datagram, named, packet->GetPeerAddress());
}

bool RoutingStream::Unwrap(uint16_t localPort, Buffer* datagram, const InetAddress& originator,
                           const InetAddress& sender) {
  if (!mTransport->Receive(localPort, datagram, originator)) return false;
  // Receive only queues, so the way back is known before anything is answered.
  mTransport->GetRouter()->GetRoutingTable().Add(originator, sender, false);
  return true;
}

bool RoutingStream::Forward(uint16_t localPort, const Buffer& datagram, InetAddress destination,
                            InetAddress originator) {
  if (destination.GetAddress() == Router::GetRoutingIPAddressTemplate()) {
    const Router& router = *mTransport->GetRouter();
    const auto realDestination = router.ResolveToAddress(destination.GetPortNumber());
    const auto originatorID = router.ResolveToID(originator);
    if (!realDestination || !originatorID) return false;
    destination = *realDestination;
    originator = {Router::GetRoutingIPAddressTemplate(), *originatorID};
  }
  mTransport->GetPerfCounters().CountDatagram(ForwardedPacketsXmit, ForwardedBitsXmit,
                                              datagram.GetContentSize());
  return Send(PacketType::Data, originator, datagram, destination, localPort);
}

void Router::EnableRouting(bool enable) {
  ScopedCS lock(Network::GetLock());
  mEnabled = enable;
  if (enable == mRegistered) return;
  TransportStreamManager* streams = mTransport->GetStreamManager();
  mRegistered = enable ? streams->RegisterStream(&mStream, RoutingStream::kPort)
                       : !streams->UnregisterStream(mStream.GetType(), RoutingStream::kPort);
}

uint32_t Router::GetMTU() const { return mTransport->GetMTU(); }

uint32_t Router::GetMTU(const InetAddress& destination) const {
  return ShouldRoute(destination) ? GetMTU() - kRoutingOverhead : GetMTU();
}

bool Router::ShouldRoute(const InetAddress& destination) const {
  return mEnabled && mTable.Find(destination);
}

bool Router::RouteMessage(const Buffer& datagram, const InetAddress& destination,
                          uint16_t localPort) {
  const std::optional<InetAddress> nextHop = mTable.Find(destination);
  if (!nextHop) return false;
  mTransport->GetPerfCounters().CountDatagram(RoutedPacketsXmit, RoutedBitsXmit,
                                              datagram.GetContentSize());
  return mStream.Send(PacketType::Route, destination, datagram, *nextHop, localPort);
}

InetAddress Router::ConstructAndAssociateRoutingAddress(uint16_t id, const InetAddress& real) {
  AddMapping(id, real);
  return {GetRoutingIPAddressTemplate(), id};
}

}  // namespace Dideze
