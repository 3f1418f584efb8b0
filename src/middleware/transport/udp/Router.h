#pragma once

#include <map>
#include <optional>

#include "middleware/sockets/InetAddress.h"
#include "middleware/transport/Stream.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {

class RootTransport;

/// The next hop for each destination that is not addressed directly.
class RoutingTable {
 public:
  /// Refuses a next hop that is empty or is the destination itself.
  bool Add(const InetAddress& destination, const InetAddress& nextHop, bool replace);
  std::optional<InetAddress> Find(const InetAddress& destination) const;
  bool Remove(const InetAddress& destination) { return mNextHops.erase(destination) != 0; }

 private:
  std::map<InetAddress, InetAddress> mNextHops;
};

/// The short ids by which stations behind a router name each other.
class RoutingAddressResolver {
 public:
  void AddMapping(uint16_t id, const InetAddress& real);
  std::optional<uint16_t> ResolveToID(const InetAddress& real) const;
  std::optional<InetAddress> ResolveToAddress(uint16_t id) const;

 private:
  std::map<uint16_t, InetAddress> mAddresses;
  std::map<InetAddress, uint16_t> mIDs;
};

/// Carries datagrams inside packets, behind an address and a port. A Route packet names the final
/// destination and is forwarded; a Data packet names the originator and is unwrapped.
class RoutingStream : public Stream {
 public:
  static constexpr uint8_t kPort = 1;

  explicit RoutingStream(RootTransport* transport)
      : Stream(StreamType::Routing), mTransport(transport) {}

  /// Wraps a datagram and queues it for `nextHop`.
  bool Send(PacketType type, const InetAddress& named, const Buffer& datagram,
            const InetAddress& nextHop, uint16_t localPort);

  bool ReceiveIncomingPacket(uint16_t localPort, uint8_t sourcePort, Packet* packet) override;
  void DoWork() override {}

 private:
  static Ref<PacketOut> BuildRoutingPacket(const Buffer& datagram, PacketType type,
                                           const InetAddress& named);
  bool Unwrap(uint16_t localPort, Buffer* datagram, const InetAddress& originator,
              const InetAddress& sender);
  bool Forward(uint16_t localPort, const Buffer& datagram, InetAddress destination,
               InetAddress originator);

  RootTransport* mTransport;
};

/// Reaches peers through another station, and is that station for others. It starts disabled. Part
/// of the transport. EnableRouting takes the network lock; for the rest the caller holds it.
class Router : public RoutingAddressResolver {
 public:
  explicit Router(RootTransport* transport) : mTransport(transport), mStream(transport) {}
  ~Router() { EnableRouting(false); }

  void EnableRouting(bool enable);
  RoutingTable& GetRoutingTable() { return mTable; }

  uint32_t GetMTU() const;
  /// The largest datagram that still fits the MTU on its whole way to `destination`.
  uint32_t GetMTU(const InetAddress& destination) const;

  bool ShouldRoute(const InetAddress& destination) const;
  bool RouteMessage(const Buffer& datagram, const InetAddress& destination, uint16_t localPort);

  /// Returns the routing address that stands for `real` from now on.
  InetAddress ConstructAndAssociateRoutingAddress(uint16_t id, const InetAddress& real);
  /// 255.0.0.0: an address that names a station by the routing id in its port.
  static constexpr uint32_t GetRoutingIPAddressTemplate() { return 0xFF000000; }

 private:
  RootTransport* mTransport;
  RoutingStream mStream;
  RoutingTable mTable;
  bool mEnabled = false;
  bool mRegistered = false;
};

}  // namespace Dideze
