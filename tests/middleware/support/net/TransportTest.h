#pragma once

#include "middleware/support/net/MemorySocketDriver.h"
#include "middleware/support/net/TestStation.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/packet/PacketIn.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {

/// `size` bytes that hardly compress, different for each seed.
Bytes NoiseBytes(size_t size, uint32_t seed = 1);

Bytes PackedBytes(PacketOut& packet);
/// The first packet of a datagram; null when it does not unpack.
Ref<PacketIn> UnpackedPacket(const Bytes& datagram);

/// A network over sockets in memory, on a stepped clock. It restores the stream settings, and fails
/// the test if a packet is leaked.
class TransportTest : public MiddlewareTest {
 protected:
  using Datagram = MemorySocketDriver::Datagram;

  TransportTest();
  ~TransportTest() override;

  static RootTransport& Transport() { return *RootTransport::GetInstance(); }
  static StreamSettings& Settings(StreamType type = StreamType::Replication) {
    return *Stream::GetSettings(type);
  }
  static uint32_t Total(TransportPerfCounterType counter) {
    return Transport().GetPerfCounters()[counter].GetTotal();
  }

  /// Runs a connect to its end. Returns the open end point, or null.
  static EndPoint* Connect(TestStation& from, const qList<StationURL>& urls,
                           uint32_t timeoutMs = 10'000);
  static EndPoint* Connect(TestStation& from, const TestStation& to) {
    return Connect(from, {to.URL()});
  }

  /// From now on, lists every datagram in mSent, and drops those that `deliver` refuses.
  void Record(std::function<bool(const Datagram&)> deliver = {});

  MemorySocketDriver mWire;
  std::vector<Datagram> mSent;

 private:
  std::optional<Network::Use> mNetwork;
};

}  // namespace Dideze
